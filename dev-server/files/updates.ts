import { createHash, generateKeyPairSync, sign } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Context } from "@dev-server/context";
import { inMemory, sendBytes } from "./download";

export interface Update {
  version: string;
  strategy: "force" | "optional";
  /** Archives by platform: "linux64", "win64", "mac64" … */
  packages: Readonly<Record<string, Buffer>>;
  /** Sign with a wrong key, which clients must refuse. */
  isForged?: boolean;
  changeLog?: string;
}

/** Client updates for download, each with its signature. */
export class Updates {
  private readonly files = new Map<string, Buffer>();

  /**
   * Signs the packages with a new key. Returns the server information for clients and the public
   * key.
   */
  offer({ packages, isForged = false, ...about }: Update, address: string) {
    const maker = generateKeyPairSync("ed25519");
    const signer = isForged ? generateKeyPairSync("ed25519") : maker;
    const downloads: Record<string, string> = {};
    for (const [system, archive] of Object.entries(packages)) {
      const name = `${about.version}.${system}.zip`;
      const digest = createHash("sha256").update(archive).digest();
      this.files.set(name, archive);
      this.files.set(`${name}.sig`, sign(null, digest, signer.privateKey));
      downloads[system] = `${address}update/${name}`;
    }
    const publicKey = maker.publicKey.export({ type: "spki", format: "pem" }).toString();
    return { clientUpdate: { ...about, downloads }, publicKey };
  }

  file(name: string): Buffer | undefined {
    return this.files.get(name);
  }
}

export async function answerUpdate(
  { updates }: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const file = updates.file(url.pathname.slice("/update/".length));
  if (file) await sendBytes(request, response, inMemory(file), false, {});
  else response.writeHead(404).end();
}
