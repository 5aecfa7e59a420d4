/**
 * Queues rows for the database. If writing fails, for example on a full disk, they stay in the
 * queue.
 */

import type { Stop } from "@/core/events";
import { QuietTimer } from "@/utils/quiet-timer";
import { beginDBBusyTask, endDBBusyTask } from ".";

export interface WriteQueueOptions<Key, Row> {
  /** Throws an error if the rows can't be written. */
  write(rows: ReadonlyMap<Key, Row>, isLast: boolean): Promise<void>;
  /** Maximum number of rows per transaction, so that the page stays responsive. */
  readonly batchSize?: number;
  readonly pause?: number;
  readonly longestWait?: number;
}

const FIRST_RETRY = 2000;
const LAST_RETRY = 60_000;

export class WriteQueue<Key, Row> {
  private readonly waiting = new Map<Key, Row>();
  private writing: Promise<void> | undefined;
  /** Increased when waiting rows are discarded after a change of account. */
  private generation = 0;
  private retryAfter = FIRST_RETRY;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly timer: QuietTimer;

  constructor(private readonly options: WriteQueueOptions<Key, Row>) {
    const { pause = 200, longestWait = 1000 } = options;
    this.timer = new QuietTimer(() => void this.flush(), { pause, longestWait });
  }

  get size(): number {
    return this.waiting.size;
  }

  /** Adds a row. Replaces a waiting row with the same key. */
  add(key: Key, row: Row): void {
    this.waiting.set(key, row);
    this.timer.restart();
  }

  clear(): void {
    this.timer.cancel();
    clearTimeout(this.retry);
    this.waiting.clear();
    this.generation++;
  }

  /** Writes all waiting rows. Also resolves if that fails, and tries again later. */
  flush(): Promise<void> {
    this.timer.cancel();
    clearTimeout(this.retry);
    this.writing ??= this.writeAll().finally(() => {
      this.writing = undefined;
    });
    return this.writing;
  }

  /** Runs as a database task, so that the account can't change before all rows are written. */
  private async writeAll(): Promise<void> {
    beginDBBusyTask();
    try {
      await this.writeBatches();
    } finally {
      endDBBusyTask();
    }
  }

  private async writeBatches(): Promise<void> {
    while (this.waiting.size > 0) {
      const { generation } = this;
      const batch = this.takeBatch();
      try {
        await this.options.write(batch, this.waiting.size === 0);
        this.retryAfter = FIRST_RETRY;
      } catch (error) {
        console.error(
          `${batch.size} rows could not be written. They will be written later.`,
          error,
        );
        if (generation !== this.generation) continue;
        for (const [key, row] of batch) if (!this.waiting.has(key)) this.waiting.set(key, row);
        this.retry = setTimeout(() => void this.flush(), this.retryAfter);
        this.retryAfter = Math.min(this.retryAfter * 2, LAST_RETRY);
        return;
      }
    }
  }

  private takeBatch(): ReadonlyMap<Key, Row> {
    const { batchSize = 500 } = this.options;
    const batch = new Map<Key, Row>();
    for (const [key, row] of this.waiting) {
      if (batch.size === batchSize) break;
      batch.set(key, row);
      this.waiting.delete(key);
    }
    return batch;
  }
}

interface Flushable {
  flush(): Promise<void>;
}

const leaving = new Set<Flushable>();

/** Writes all waiting rows. Resolves when they are written or writing has failed. */
export async function saveWaitingRows(): Promise<void> {
  await Promise.all([...leaving].map((queue) => queue.flush()));
}

/** Writes waiting rows when the page is closed. */
export function flushOnLeave(queue: Flushable): Stop {
  leaving.add(queue);
  if (typeof document === "undefined") return () => leaving.delete(queue);
  const flush = () => void queue.flush();
  const flushHidden = () => {
    if (document.visibilityState === "hidden") flush();
  };
  addEventListener("pagehide", flush);
  document.addEventListener("visibilitychange", flushHidden);
  return () => {
    leaving.delete(queue);
    removeEventListener("pagehide", flush);
    document.removeEventListener("visibilitychange", flushHidden);
  };
}
