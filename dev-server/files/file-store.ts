import { randomUUID } from "node:crypto";
import { createWriteStream } from "node:fs";
import { mkdir, mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";

export class TooLarge extends Error {}

/** Stores uploaded files on disk, since they can be larger than the memory. */
export class FileStore {
  private constructor(
    private readonly folder: string,
    private readonly isTemporary: boolean,
  ) {}

  /** Without a data folder, files go to a temporary one that `close` removes. */
  static async open(data: string): Promise<FileStore> {
    if (data === "") return new FileStore(await mkdtemp(join(tmpdir(), "chat-files-")), true);
    const folder = join(data, "files");
    await mkdir(folder, { recursive: true, mode: 0o700 });
    return new FileStore(folder, false);
  }

  pathOf(id: number, isThumbnail = false): string {
    return join(this.folder, isThumbnail ? `${id}.thumbnail` : String(id));
  }

  /** Writes a file under a temporary name. `keep` gives it its id. */
  async receive(body: AsyncIterable<Buffer>, limit: number) {
    const path = join(this.folder, `${randomUUID()}.part`);
    let size = 0;
    async function* counted() {
      for await (const chunk of body) {
        size += chunk.length;
        if (size > limit) throw new TooLarge();
        yield chunk;
      }
    }
    try {
      await pipeline(counted(), createWriteStream(path, { mode: 0o600 }));
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
    return {
      size,
      read: () => readFile(path),
      keep: (id: number) => rename(path, this.pathOf(id)),
      drop: () => rm(path, { force: true }),
    };
  }

  async keepThumbnail(id: number, bytes: Buffer): Promise<void> {
    await writeFile(this.pathOf(id, true), bytes);
  }

  async close(): Promise<void> {
    if (this.isTemporary) await rm(this.folder, { recursive: true, force: true });
  }
}
