/** Saves files received directly from another client. */
import { fs } from "./fs";
import { avoidPackageSuffix, writeStream } from "./whole-file";

/** Larger blocks would block the page while they are passed to the main process. */
const BLOCK = 4 * 1024 * 1024;

/** Running saves by path. A cancelled one may still be writing when the next one starts. */
const saves = new Map<string, Promise<unknown>>();

export interface ReceivedFile {
  readonly size: number;
  /** Ends early if the connection is lost, and throws if the transfer is cancelled. */
  readonly content: AsyncIterable<Uint8Array>;
  /** Receives the number of written bytes after each block except the last. */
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
  // After this, the draft belongs to this transfer and can be deleted.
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
    // Another program may have changed or deleted the draft.
    const written = await localAPI.fsFileSizePromise(draft);
    if (written !== size) throw new Error(`"${draft}" has ${written} bytes in place of ${size}.`);
    await fs.rename(draft, path);
    return path;
  } catch (error) {
    await localAPI.fsRmPromise(draft, { force: true }).catch(console.warn);
    throw error;
  }
}

/**
 * Returns the path of the complete file, or an empty text if the content ended early. The received
 * part then remains as "<path>.tmp" until the next transfer to this path replaces it.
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
