/**
 * Prevents two processes from using the same data folder. The lock file contains the identity of
 * its owner, so that the lock of a killed process is recognised. A refused process leaves a file
 * with its arguments, which the owner reads.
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

/** Process ids are reused, so the identity includes the start time. */
function identify(pid: number): string {
  const fields = readOr(`/proc/${pid}/stat`, "").split(") ").at(-1)?.split(" ") ?? [];
  const isRunning = fields[0] !== undefined && !["", "Z", "X"].includes(fields[0]);
  const boot = readOr("/proc/sys/kernel/random/boot_id", "").trim();
  return isRunning ? `${pid} ${fields[19]} ${boot}` : "";
}

const isAlive = (owner: string): boolean =>
  owner !== "" && identify(Number(owner.split(" ")[0])) === owner;

/** Returns whether a browser is running with the profile. */
export const isInUse = (profile: string): boolean =>
  readdirSync("/proc")
    .map((name) => readOr(`/proc/${name}/cmdline`, ""))
    .some((command) => command.includes(`--user-data-dir=${profile}`));

export class InstanceLock {
  #watcher: FSWatcher | null = null;
  readonly #file: string;

  constructor(private readonly folder: string) {
    this.#file = join(folder, "lock");
  }

  get isHeld(): boolean {
    return this.#watcher !== null;
  }

  /** Takes the lock, or reports this launch to its owner. */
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

  /** Linking is atomic: it fails if the lock file exists. */
  #claim(own: string): boolean {
    try {
      linkSync(own, this.#file);
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
      throw error;
    }
  }

  /**
   * Another process may take the lock at the same time. If the removed lock turns out to be valid,
   * it is restored.
   */
  #removeStale() {
    const aside = `${this.#file}-stale-${process.pid}`;
    try {
      renameSync(this.#file, aside);
      if (isAlive(readOr(aside, ""))) linkSync(aside, this.#file);
    } catch {
      // Another process was faster; the caller tries again.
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
