/**
 * Saves copies of an account's rows in files. If the disk is full, the browser can replace its
 * databases by empty ones, but files remain.
 */
import type { CommonChange } from "@/core/db/common-data";
import { WriteQueue } from "@/core/db/write-queue";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";

const FOLDER = "unsent";
/** Most messages are sent before this time and are therefore never written. */
const SAVE = { pause: 700, longestWait: 900 };

const isRow = (value: unknown): value is CommonChange =>
  isRecord(value) && typeof value.type === "string" && typeof value.key === "string";

const nameFile = ({ type, key }: CommonChange): string => md5(`${type} ${key}`);

export class RowFiles {
  private identify = "";
  private readonly names = new Set<string>();
  readonly unsaved = new WriteQueue<string, CommonChange>({
    write: (changes) => this.write([...changes]),
    batchSize: Number.POSITIVE_INFINITY,
    ...SAVE,
  });

  private getPath(name: string): string {
    return platform.call("os.createUserDataPath", this.identify, name, FOLDER);
  }

  async open(identify: string): Promise<void> {
    this.unsaved.clear();
    this.identify = identify;
    this.names.clear();
    const names = await platform.modules.fs.readdir(this.getPath("")).catch(() => []);
    for (const name of names) this.names.add(name);
  }

  /** Skips files that can't be read. */
  async read(): Promise<CommonChange[]> {
    const { readJson } = platform.modules.fs;
    const rows = await Promise.all([...this.names].map((name) => readJson(this.getPath(name))));
    return rows.filter(isRow);
  }

  /** Updates the files so that they only contain these rows. */
  replaceAll(rows: readonly CommonChange[]): void {
    const wanted = new Set(rows.map(nameFile));
    this.add(rows.filter((row) => !this.names.has(nameFile(row))));
    for (const name of this.names) {
      if (wanted.has(name)) continue;
      this.names.delete(name);
      platform.modules.fs.remove(this.getPath(name)).catch(console.warn);
    }
  }

  add(changes: readonly CommonChange[]): void {
    for (const change of changes) this.unsaved.add(nameFile(change), change);
  }

  private async write(changes: readonly (readonly [name: string, CommonChange])[]): Promise<void> {
    const { fs } = platform.modules;
    // Write new rows before deleting old ones, so that text that moves from a draft to a message is
    // always in a file.
    for (const [name, change] of changes) {
      if (change.value === undefined) continue;
      await fs.outputJson(this.getPath(name), change, 0);
      this.names.add(name);
    }
    for (const [name, { value }] of changes) {
      if (value === undefined && this.names.delete(name)) await fs.remove(this.getPath(name));
    }
  }
}
