/**
 * Keeps a second process from running with the same data. The lock is a file that says whose it is;
 * that of a killed process doesn't count. A refused process leaves a note, which the first one reads.
 */
import {
  type FSWatcher,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";

export interface SecondLaunch {
  args: string[];
  folder: string;
  data: unknown;
}

const note = /^launch-.*\.json$/;

function readOr(path: string, fallback: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return fallback;
  }
}

/** Process numbers are used again, so the time of its start belongs to a process's identity. */
function identify(pid: number): string {
  const fields = readOr(`/proc/${pid}/stat`, "").split(") ").at(-1)?.split(" ") ?? [];
  const isRunning = fields[0] !== undefined && !["", "Z", "X"].includes(fields[0]);
  const boot = readOr("/proc/sys/kernel/random/boot_id", "").trim();
  return isRunning ? `${pid} ${fields[19]} ${boot}` : "";
}

const isAlive = (owner: string): boolean =>
  owner !== "" && identify(Number(owner.split(" ")[0])) === owner;

export class InstanceLock {
  #watcher: FSWatcher | null = null;
  readonly #file: string;

  constructor(private readonly folder: string) {
    this.#file = join(folder, "lock");
  }

  get isHeld(): boolean {
    return this.#watcher !== null;
  }

  /** Takes the lock, or tells its owner of this launch. */
  take(onSecondLaunch: (launch: SecondLaunch) => void, data: unknown): boolean {
    if (this.isHeld) return true;
    if (isAlive(readOr(this.#file, ""))) {
      this.#leaveNote(data);
      return false;
    }
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const own = `${this.#file}-${process.pid}`;
    writeFileSync(own, identify(process.pid), { mode: 0o600 });
    try {
      while (!this.#claim(own)) {
        if (isAlive(readOr(this.#file, ""))) {
          this.#leaveNote(data);
          return false;
        }
        this.#removeStale();
      }
    } finally {
      rmSync(own, { force: true });
    }
    for (const name of readdirSync(this.folder)) if (note.test(name)) this.#readNote(name);
    this.#watcher = watch(this.folder, { persistent: false }, (_, name) => {
      const launch = name && note.test(name) && this.#readNote(name);
      if (launch) onSecondLaunch(launch);
    });
    return true;
  }

  release(): void {
    if (!this.isHeld) return;
    this.#watcher?.close();
    this.#watcher = null;
    rmSync(this.#file, { force: true });
  }

  /** A link appears with its content in one step, and fails where there is one already. */
  #claim(own: string): boolean {
    try {
      linkSync(own, this.#file);
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
      throw error;
    }
  }

  /** Another process may do the same at this moment: what proves alive goes back in its place. */
  #removeStale() {
    const aside = `${this.#file}-stale-${process.pid}`;
    try {
      renameSync(this.#file, aside);
      if (isAlive(readOr(aside, ""))) linkSync(aside, this.#file);
    } catch {
      // Somebody else was quicker; the next round finds out who.
    }
    rmSync(aside, { force: true });
  }

  #leaveNote(data: unknown) {
    const launch: SecondLaunch = { args: process.argv, folder: process.cwd(), data };
    const name = `launch-${process.pid}-${Date.now()}.json`;
    const unfinished = join(this.folder, `.${name}`);
    writeFileSync(unfinished, JSON.stringify(launch), { mode: 0o600 });
    renameSync(unfinished, join(this.folder, name));
  }

  #readNote(name: string): SecondLaunch | null {
    const path = join(this.folder, name);
    const text = readOr(path, "");
    rmSync(path, { force: true });
    return text === "" ? null : JSON.parse(text);
  }
}
