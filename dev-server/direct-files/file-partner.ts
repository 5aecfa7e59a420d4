import { createHash, type Hash, randomUUID } from "node:crypto";
import { HiddenPage } from "./hidden-page";
import type { Report, TransferFile, TransferSignal } from "./script";

const LARGE_FILE = { name: "large-file.bin", size: 200_000_000 };

/** Parameters of the method "datatransfer". */
export interface TransferMessage {
  readonly cgid: string;
  readonly user: number;
  readonly userID: number;
  readonly data: string;
}

/** A simulated person who sends and receives files. */
export interface FilePerson {
  readonly id: number;
  /** Sends a signal to the other member of a chat. */
  signal(message: TransferMessage): void;
  tellReceived(cgid: string, file: TransferFile, sha256: string): void;
  /** There is no browser on this machine. */
  tellImpossible(cgid: string): void;
}

interface Incoming {
  readonly cgid: string;
  readonly person: FilePerson;
  readonly file: TransferFile;
  readonly hash: Hash;
  received: number;
}

/** Accepts all files that clients offer to simulated people, and offers files to clients. */
export class FilePartner {
  /** Where signals of a chat's connection go. */
  private readonly replies = new Map<string, (signal: TransferSignal) => void>();
  private readonly incoming = new Map<string, Incoming>();
  private readonly page = new HiddenPage({
    hear: (report) => this.hearPage(report),
    take: (id, part) => this.take(id, part),
  });

  stop(): Promise<void> {
    return this.page.stop();
  }

  /** Handles a signal of a client. */
  async hear(person: FilePerson, { cgid, userID, data }: TransferMessage): Promise<void> {
    const signal: TransferSignal = JSON.parse(data);
    const file = signal.file as TransferFile & { readonly status: string };
    if (signal.type === "send-files-request") {
      const offered = (signal.files as [string, TransferFile][]).map(([, one]) => one);
      await this.accept(person, cgid, userID, offered);
    } else if (signal.type === "receive-files-confirm" && file.status === "accepted") {
      await this.page.tell({ key: cgid, send: file });
    } else if (signal.file) {
      // Somebody has refused or cancelled it.
      this.incoming.delete(file.id);
      const isNeeded = [...this.incoming.values()].some((one) => one.cgid === cgid);
      if (!isNeeded) await this.page.tell({ key: cgid, close: true });
    } else {
      await this.page.tell({ key: cgid, signal });
    }
  }

  /** Offers a large file, which is made up while it is sent. */
  async offer(person: FilePerson, cgid: string, user: number): Promise<void> {
    if (!(await this.open(person, cgid, user))) return;
    const id = randomUUID();
    const people = { sender: person.id, receiver: user };
    const file = { id, ...LARGE_FILE, ...people, status: "pending" };
    this.replies.get(cgid)?.({ type: "send-files-request", files: [[id, file]] });
  }

  private async open(person: FilePerson, cgid: string, user: number): Promise<boolean> {
    this.replies.set(cgid, (signal) =>
      person.signal({ cgid, user, userID: person.id, data: JSON.stringify(signal) }),
    );
    const isOpen = await this.page.open(cgid);
    if (!isOpen) person.tellImpossible(cgid);
    return isOpen;
  }

  private async accept(
    person: FilePerson,
    cgid: string,
    user: number,
    files: readonly TransferFile[],
  ): Promise<void> {
    const isOpen = await this.open(person, cgid, user);
    for (const file of files) {
      if (isOpen) {
        const hash = createHash("sha256");
        this.incoming.set(file.id, { cgid, person, file, hash, received: 0 });
      }
      const status = isOpen ? "accepted" : "refused";
      this.replies.get(cgid)?.({ type: "receive-files-confirm", file: { ...file, status } });
    }
  }

  private hearPage(report: Report): void {
    if ("signal" in report) this.replies.get(report.key)?.(report.signal);
    if ("closed" in report) this.page.tell({ key: report.key, close: true }).catch(console.error);
  }

  private take(id: string, part: Buffer): void {
    const incoming = this.incoming.get(id);
    if (!incoming) return;
    const { cgid, person, file, hash } = incoming;
    hash.update(part);
    incoming.received += part.length;
    if (incoming.received < file.size) return;
    this.incoming.delete(id);
    this.page.tell({ key: cgid, finish: id }).catch(console.error);
    person.tellReceived(cgid, { ...file, size: incoming.received }, hash.digest("hex"));
  }
}
