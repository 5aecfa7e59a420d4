import { createHash } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Context } from "@dev-server/context";
import { inMemory, sendBytes } from "@dev-server/files/download";
import { changeManifest, packArchive, readManifest } from "./archive";
import {
  CHECKLIST,
  GREETING,
  NIGHT,
  PAPER,
  type PackageFiles,
  TICKETS,
  WORD_COUNT,
} from "./sources";

/** "new" has a newer version of a package, "none" is empty. */
export type UnusualList = "new" | "none";

interface Offer {
  files: PackageFiles;
  /** More members of the list entry. */
  more?: Readonly<Record<string, unknown>>;
}

const createOffers = (tickets: PackageFiles, address: string): readonly Offer[] => [
  { files: tickets, more: { data: { address: `${address}backend/tickets/` } } },
  { files: GREETING },
  { files: CHECKLIST },
  { files: NIGHT },
  { files: PAPER },
  { files: WORD_COUNT, more: { optional: "1", enable: "0" } },
  // Clients must refuse an archive with another digest.
  { files: changeManifest(WORD_COUNT, { name: "damaged" }), more: { md5: "0".repeat(32) } },
];

/** Packages that the company offers to everybody's client. */
export class Packages {
  private readonly archives = new Map<string, Buffer>();
  private readonly nextLists = new Map<string, UnusualList>();

  constructor(private readonly address: string) {}

  /** Changes what this person's client gets when it asks for the list the next time. */
  setNextList(account: string, list: UnusualList): void {
    this.nextLists.set(account, list);
  }

  /** Returns undefined if this person's list is to be empty. */
  takeList(account: string): readonly object[] | undefined {
    const list = this.nextLists.get(account);
    this.nextLists.delete(account);
    if (list === "none") return undefined;
    const tickets = list === "new" ? changeManifest(TICKETS, { version: "1.1.0" }) : TICKETS;
    return createOffers(tickets, this.address).map((offer) => this.createEntry(offer));
  }

  private createEntry({ files, more }: Offer): object {
    const { name, version, displayName, description, author, icon, vext } = readManifest(files);
    const fileName = `${name}-${version}.zip`;
    const archive = this.archives.get(fileName) ?? packArchive(files);
    this.archives.set(fileName, archive);
    return {
      ...{ name, version, displayName, description, author, type: vext.type, logo: icon },
      download: `${this.address}packages/${fileName}`,
      md5: createHash("md5").update(archive).digest("hex"),
      ...more,
    };
  }

  archive(fileName: string): Buffer | undefined {
    return this.archives.get(fileName);
  }
}

export async function answerPackage(
  { packages }: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const archive = packages.archive(url.pathname.slice("/packages/".length));
  if (!archive) {
    response.writeHead(404).end();
    return;
  }
  const headers = { "content-type": "application/zip" };
  await sendBytes(request, response, inMemory(archive), false, headers);
}
