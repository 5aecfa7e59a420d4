/**
 * Writes files to a temporary path first and renames them when they are complete, so that an
 * interrupted transfer never leaves a partial file.
 */
import { env } from "./env";
import { fs } from "./fs";

const { pathDirname, pathJoin } = localAPI;

/**
 * Temporary files for the cache. For other targets they are created in the target's folder, because
 * renaming only works on the same disk.
 */
const draftFolder = pathJoin(env.dataPath, "downloads");
/** Ends with a path separator. */
const usersFolder = pathJoin(env.dataPath, "users", "x").slice(0, -1);

const DAY = 24 * 60 * 60 * 1000;
/** Maximum size of a block in memory. */
const BLOCK = 25 * 1024 * 1024;
/** Maximum number of chunks per block, because very small chunks have a high memory overhead. */
const MAX_CHUNKS = 4096;

const drafts = new Set<string>();

function removeDrafts(): void {
  for (const draft of drafts) fs.remove(draft).catch(() => {});
}

/** Whether a path is inside the accounts' folders, rather than chosen by the user. */
export const isInUserData = (path: string): boolean =>
  localAPI.pathResolve(path).startsWith(usersFolder);

/** Electron treats files with the extension ".asar" as folders, so they need another name. */
export const avoidPackageSuffix = (path: string): string => path.replace(/\.(?=asar$)/i, "._");

/**
 * Calls `write` with a temporary path, then moves the file to its target. Errors leave no file
 * behind.
 */
export async function writeWhole(
  target: string,
  write: (draft: string) => Promise<unknown>,
): Promise<void> {
  const folder = isInUserData(target) ? draftFolder : pathDirname(target);
  const draft = pathJoin(folder, `.${Date.now()}-${crypto.randomUUID()}.part`);
  drafts.add(draft);
  // Downloads end with the page. The browser adds the same listener only once.
  globalThis.addEventListener?.("pagehide", removeDrafts);
  try {
    // Creating a folder that exists fails on Windows if it is the root of a drive.
    await Promise.all([folder, pathDirname(target)].map(fs.ensureDir));
    await write(draft);
    await fs.rename(draft, target);
  } catch (error) {
    await fs.remove(draft).catch(console.warn);
    throw error;
  } finally {
    drafts.delete(draft);
  }
}

export interface StreamOptions {
  readonly onChunk?: (length: number) => void;
  /** Receives the number of bytes on the disk after each block. */
  readonly onWritten?: (total: number) => void;
  readonly blockSize?: number;
}

/**
 * Writes a stream in blocks. The next block is read while the previous one is written, so at most
 * two are in memory. An empty stream creates an empty file.
 */
export async function writeStream(
  path: string,
  body: AsyncIterable<Uint8Array> | null,
  { onChunk, onWritten, blockSize = BLOCK }: StreamOptions = {},
): Promise<void> {
  let block: Uint8Array[] = [];
  let size = 0;
  let total = 0;
  let flag = "w";
  let writing = Promise.resolve();
  const flush = async () => {
    await writing;
    total += size;
    const written = total;
    writing = localAPI.fsWriteFilePromise(path, block, { flag }).then(() => onWritten?.(written));
    // Handled by the next `await writing`.
    writing.catch(() => {});
    block = [];
    size = 0;
    flag = "a";
  };
  try {
    for await (const chunk of body ?? []) {
      onChunk?.(chunk.length);
      block.push(chunk);
      size += chunk.length;
      if (size > blockSize || block.length > MAX_CHUNKS) await flush();
    }
    if (size > 0 || flag === "w") await flush();
    await writing;
  } finally {
    // Otherwise a pending write could recreate a deleted file.
    await writing.catch(() => {});
  }
}

/**
 * Deletes temporary files that a crash left behind. Files younger than a day may still be in use by
 * another window.
 */
export async function removeOldDrafts(): Promise<void> {
  const names = await localAPI.fsReaddirPromise(draftFolder).catch(() => []);
  const old = names.filter((name) => Number(/^\.(\d+)-/.exec(name)?.[1]) < Date.now() - DAY);
  await Promise.all(old.map((name) => fs.remove(pathJoin(draftFolder, name))));
}
