import { createHash } from "node:crypto";
import {
  closeSync,
  existsSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readSync,
  realpathSync,
  renameSync,
  unlinkSync,
  writeSync,
} from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Company } from "@dev-server/company/company";
import type { CompanyPlan } from "@dev-server/company/types";
import { StartRefused } from "@dev-server/options";
import type { Change } from "./changes";

/** The password isn't stored, so it can be another one at the next start. */
type Plan = Omit<CompanyPlan, "password"> & { edition: string };
type Header = Plan & { nextId: number };

const CHUNK = 1024 * 1024;
const LINE_END = 0x0a;

/** A file with one line per change, written before any client is notified. */
export class Journal {
  private constructor(
    private readonly file: number,
    private readonly lock: Server,
    /** The plan of this folder's company, from its first start. */
    readonly header: Header,
    private from: number,
  ) {}

  /** A folder can be used by one server at a time, and always holds the same company. */
  static async open(folder: string, plan: Plan, chosen: Partial<Plan>): Promise<Journal> {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const lock = await lockFolder(folder);
    const path = join(folder, "journal");
    const kept = existsSync(path) ? openSync(path, "r+") : undefined;
    const first = kept === undefined ? undefined : readLines(kept, 0).next().value;
    const header = first && (JSON.parse(first.text) as Header);
    try {
      if (header) checkChosen(folder, header, chosen);
    } catch (error) {
      lock.close();
      throw error;
    }
    if (kept !== undefined && first && header?.edition === plan.edition) {
      return new Journal(kept, lock, header, first.end);
    }
    // The prepared company has changed since. Its old journal is renamed, and a new one begins.
    const firstId = kept && first && header ? highestId(kept, first.end, header) + 1 : 0;
    if (kept !== undefined) closeSync(kept);
    if (header) renameSync(path, `${path}-${header.edition}`);
    const file = openSync(path, "w+", 0o600);
    const { nextId } = new Company({ ...plan, firstId, password: "" }).chats.calendar;
    const begun = { ...plan, firstId, nextId };
    return new Journal(file, lock, begun, writeLine(file, 0, begun));
  }

  /** Reads all changes. An incomplete last line is dropped: its request was never answered. */
  *replay(): Iterable<Change> {
    for (const { text, end } of readLines(this.file, this.from)) {
      yield JSON.parse(text) as Change;
      this.from = end;
    }
    ftruncateSync(this.file, this.from);
  }

  write(change: Change): void {
    this.from += writeLine(this.file, this.from, change);
  }

  close(): void {
    closeSync(this.file);
    this.lock.close();
  }
}

function checkChosen(folder: string, header: Header, chosen: Partial<Plan>): void {
  for (const key of ["seed", "people", "chats", "groups", "messages", "hostile"] as const) {
    if (chosen[key] === undefined || chosen[key] === header[key]) continue;
    const found = `${key} ${header[key]}, not ${chosen[key]}`;
    throw new StartRefused(`${folder} holds a company with ${found}. Choose another folder.`);
  }
}

/** Clients have stored the ids of the old company, so the new one begins above the highest. */
function highestId(file: number, from: number, header: Header): number {
  let highest = header.nextId;
  for (const { text } of readLines(file, from)) {
    const change = JSON.parse(text) as Change;
    if (change.kind === "message") highest = Math.max(highest, change.message.id);
    else if (change.kind === "file") highest = Math.max(highest, change.file.id);
  }
  return highest;
}

const line = (value: unknown) => `${JSON.stringify(value)}\n`;

function writeLine(file: number, at: number, value: unknown): number {
  const bytes = Buffer.from(line(value));
  for (let written = 0; written < bytes.length; ) {
    written += writeSync(file, bytes, written, bytes.length - written, at + written);
  }
  return bytes.length;
}

/** Complete lines, each with the position after its end. */
function* readLines(file: number, from: number): Generator<{ text: string; end: number }> {
  let rest = Buffer.alloc(0);
  let end = from;
  for (let at = from; ; ) {
    const chunk = Buffer.alloc(CHUNK);
    const count = readSync(file, chunk, 0, CHUNK, at);
    if (count === 0) return;
    at += count;
    rest = Buffer.concat([rest, chunk.subarray(0, count)]);
    let start = 0;
    for (let stop = rest.indexOf(LINE_END); stop >= 0; stop = rest.indexOf(LINE_END, start)) {
      end += stop + 1 - start;
      yield { text: rest.toString("utf8", start, stop), end };
      start = stop + 1;
    }
    rest = rest.subarray(start);
  }
}

/** The lock is a listening socket, which the system closes even if the process is killed. */
async function lockFolder(folder: string): Promise<Server> {
  const name = createHash("md5").update(realpathSync(folder)).digest("hex");
  const refused = new StartRefused(`Another server is using ${folder}.`);
  if (process.platform === "linux") return listen(`\0chat-data-${name}`, refused);
  if (process.platform === "win32") return listen(`\\\\.\\pipe\\chat-data-${name}`, refused);
  const path = join(tmpdir(), `chat-data-${name}`);
  if (existsSync(path) && !(await isAnswered(path))) unlinkSync(path);
  return listen(path, refused);
}

function listen(path: string, refused: Error): Promise<Server> {
  const server = createServer((socket) => socket.end());
  return new Promise((resolve, reject) => {
    server.once("error", () => reject(refused));
    server.listen({ path }, () => resolve(server.unref()));
  });
}

function isAnswered(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ path }, () => resolve(true));
    socket.on("error", () => resolve(false));
    socket.on("connect", () => socket.destroy());
  });
}
