/**
 * Files that come from elsewhere are written beside their place and take it once they are whole: a
 * cut transfer never passes for the file itself.
 */
import { env } from "./env";
import { fs } from "./fs";

const { pathDirname, pathJoin } = localAPI;

/** Drafts of cached files lie together; others lie beside their target, on the same disk. */
const draftFolder = pathJoin(env.dataPath, "downloads");
/** With the separator at its end. */
const usersFolder = pathJoin(env.dataPath, "users", "x").slice(0, -1);

const DAY = 24 * 60 * 60 * 1000;
/** More than this isn't held in memory. */
const BLOCK = 25 * 1024 * 1024;

const drafts = new Set<string>();

/** Whether a path belongs to the accounts' own folders, not to a place that a person chose. */
export const isInUserData = (path: string): boolean =>
  localAPI.pathResolve(path).startsWith(usersFolder);

/** The toolkit takes such a file for a folder: it has to go by another name. */
export const avoidPackageSuffix = (path: string): string => path.replace(/\.(?=asar$)/i, "._");

/** Lets a file be written and gives it its place; whatever fails leaves nothing behind. */
export async function writeWhole(
  target: string,
  write: (draft: string) => Promise<unknown>,
): Promise<void> {
  const folder = isInUserData(target) ? draftFolder : pathDirname(target);
  const draft = pathJoin(folder, `.${Date.now()}-${crypto.randomUUID()}.part`);
  drafts.add(draft);
  try {
    // Windows refuses to make what is there already when it is a whole drive.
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

/**
 * Writes a body of any length, block after block; an empty one makes an empty file. The next block is
 * read while one is written, and no further: memory holds two, however long the body is.
 */
export async function writeStream(
  path: string,
  body: AsyncIterable<Uint8Array> | null,
  onChunk?: (length: number) => void,
): Promise<void> {
  let block: Uint8Array[] = [];
  let size = 0;
  let flag = "w";
  let writing = Promise.resolve();
  const flush = async () => {
    await writing;
    writing = localAPI.fsWriteFilePromise(path, block, { flag });
    // Whoever waits for it next hears of a failure.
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
      if (size > BLOCK) await flush();
    }
    if (size > 0 || flag === "w") await flush();
    await writing;
  } finally {
    // A late write would bring a deleted draft back.
    await writing.catch(() => {});
  }
}

/** What a killed program left; younger drafts may be at work in another window. */
export async function removeOldDrafts(): Promise<void> {
  const names = await localAPI.fsReaddirPromise(draftFolder).catch(() => []);
  const old = names.filter((name) => Number(/^\.(\d+)-/.exec(name)?.[1]) < Date.now() - DAY);
  await Promise.all(old.map((name) => fs.remove(pathJoin(draftFolder, name))));
}

// A closed window can't finish its downloads.
globalThis.addEventListener?.("pagehide", () => {
  for (const draft of drafts) fs.remove(draft).catch(() => {});
});
