/** Saves files that come straight from another client. */
import { fs } from "./fs";
import { avoidPackageSuffix, writeStream } from "./whole-file";

/** Larger blocks hold up the window while they are handed to the main process. */
const BLOCK = 4 * 1024 * 1024;

/** By path. A transfer that was given up may still be writing when the next one begins. */
const saves = new Map<string, Promise<unknown>>();

export interface ReceivedFile {
  readonly size: number;
  /** Ends early when the connection is lost, and fails when somebody gives up the file. */
  readonly content: AsyncIterable<Uint8Array>;
  /** Receives the number of bytes on the disk after each block but the last. */
  readonly onWritten: (total: number) => void;
}

async function save(
  target: string,
  { size, content, onWritten }: ReceivedFile,
  earlier: Promise<unknown> | undefined,
): Promise<string> {
  await earlier?.catch(() => {});
  const path = avoidPackageSuffix(target);
  const draft = `${target}.tmp`;
  let received = 0;
  // From here on the draft is ours to remove.
  await fs.outputFile(draft, "");
  try {
    await writeStream(draft, content, {
      blockSize: BLOCK,
      onChunk: (length) => {
        received += length;
      },
      onWritten: (total) => total < size && onWritten(total),
    });
    if (received < size) return "";
    // Somebody else may have removed or changed what was written before.
    const written = await localAPI.fsFileSizePromise(draft);
    if (written !== size) throw new Error(`"${draft}" has ${written} bytes instead of ${size}.`);
    await fs.rename(draft, path);
    return path;
  } catch (error) {
    await localAPI.fsRmPromise(draft, { force: true }).catch(console.warn);
    throw error;
  }
}

/**
 * Returns the path of the whole file, or an empty text when the content ended early. What came until
 * then stays as "<path>.tmp", which the next transfer to this path replaces.
 */
export async function saveReceivedFile(target: string, file: ReceivedFile): Promise<string> {
  const saving = save(target, file, saves.get(target));
  saves.set(target, saving);
  try {
    return await saving;
  } finally {
    if (saves.get(target) === saving) saves.delete(target);
  }
}
