/**
 * Searches the files of all chats. Keeps only what a search needs of each file in memory, because
 * an account can have hundreds of thousands. Records are created for the files that are shown.
 */
import type { StoredRow } from "@/core/db/database";
import { FileData, MATCH_SCORE_MAP } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";
import { chatMessagesStore, readRows } from "@/core/im/chat-messages-store";
import { readBlocksOfContentTypes, readRowsByID } from "@/core/im/chat-messages-store/rows";
import { delay } from "@/utils/delay";
import { QuietTimer } from "@/utils/quiet-timer";
import { matchScore } from "@/utils/search-score";
import { FileEntry } from "./file-entry";

export interface FilesQuestion {
  /** Words and marks such as ".pdf", ":doc", "@12" or "#chat". */
  readonly search: string;
  /** A category of files, "img" for messages with a picture, or empty for all files. */
  readonly type: string;
}

export interface FoundFiles {
  /** The best ones, or the newest ones if no text was searched. */
  readonly files: readonly FileData[];
  readonly count: number;
  /** Whether all messages have been searched. */
  readonly isComplete: boolean;
}

/** Announces changes together, because a download saves thousands of messages. */
const GATHERING = { pause: 100, longestWait: 1000 } as const;

const LONGEST_WAIT_FOR_IDLE = 1000;

/** Milliseconds of work after which other tasks get their turn. */
const TURN = 10;

/** Returns a function that pauses the work when its turn is over. */
function takeTurns(): () => Promise<void> | undefined {
  let end = performance.now() + TURN;
  return () => {
    if (performance.now() < end) return undefined;
    return delay(0).then(() => {
      end = performance.now() + TURN;
    });
  };
}

const fits = ({ isPicture, category }: FileEntry, type: string): boolean =>
  type === "" || (type === "img" ? isPicture : category === type);

export class SavedFiles {
  /** By message. Null for messages that were recalled while the others were still being read. */
  private readonly entries = new Map<number, FileEntry | null>();
  private newestFirst: readonly FileEntry[] | undefined;
  private records: ReadonlyMap<number, FileData> = new Map();
  private isComplete = false;
  private isClosed = false;
  /** The running search. */
  private answering: Promise<unknown> | undefined;
  private readonly timer: QuietTimer;
  private readonly subscription = chatMessagesStore.subscribeMessagesSaved((rows) => {
    if (this.follow(rows)) this.timer.restart();
  });

  /** @param onChange called after files were added or removed */
  constructor(private readonly onChange: () => void) {
    this.timer = new QuietTimer(onChange, GATHERING);
  }

  /** Reads the saved messages. The newest files can be found soon, all of them after it resolves. */
  async read(): Promise<void> {
    let isFirst = true;
    for await (const rows of readBlocksOfContentTypes(["file", "image"])) {
      if (this.isClosed) return;
      for (const row of rows) {
        const id = Number(row.id);
        // Messages that were saved in the meantime are newer than this row.
        if (!this.entries.has(id)) this.entries.set(id, FileEntry.read(row));
      }
      this.newestFirst = undefined;
      if (isFirst) this.onChange();
      else this.timer.restart();
      isFirst = false;
      await this.waitForIdle();
    }
    this.isComplete = true;
    this.onChange();
  }

  /** Lets searches finish first, because somebody waits for them. */
  private async waitForIdle(): Promise<void> {
    for (let isIdle = false; !isIdle; isIdle = !this.answering) {
      await this.answering?.catch(() => {});
      await new Promise((resolve) => {
        requestIdleCallback(resolve, { timeout: LONGEST_WAIT_FOR_IDLE });
      });
    }
  }

  close(): void {
    this.isClosed = true;
    this.timer.cancel();
    chatMessagesStore.unsubscribeMessagesSaved(this.subscription);
  }

  private follow(rows: readonly StoredRow[]): boolean {
    let isChanged = false;
    for (const row of rows) {
      const id = Number(row.id);
      const entry = FileEntry.read(row);
      if (!entry && !this.entries.has(id) && !row.deleted) continue;
      this.entries.set(id, entry);
      isChanged = true;
    }
    if (isChanged) this.newestFirst = undefined;
    return isChanged;
  }

  private sort(): readonly FileEntry[] {
    this.newestFirst ??= [...this.entries.values()]
      .filter((entry) => entry !== null)
      .sort((a, b) => b.messageID - a.messageID);
    return this.newestFirst;
  }

  /**
   * Returns undefined if the answer is no longer needed, or if better matches than those known so
   * far can follow.
   *
   * @param limit maximum number of files to return; all of them are counted
   */
  async find(
    question: FilesQuestion,
    limit: number,
    isNeeded: () => boolean,
  ): Promise<FoundFiles | undefined> {
    const answering = this.search(question, limit, isNeeded);
    this.answering = answering;
    try {
      return await answering;
    } finally {
      if (this.answering === answering) this.answering = undefined;
    }
  }

  private async search(
    { search, type }: FilesQuestion,
    limit: number,
    isNeeded: () => boolean,
  ): Promise<FoundFiles | undefined> {
    const { isComplete } = this;
    const words = search.trim().toLowerCase().split(/\s+/).filter(Boolean);
    if (words.length > 0 && !isComplete) return undefined;
    const pause = takeTurns();
    /** Forwarded files are listed once. */
    const seen = new Set<unknown>();
    const found: { readonly entry: FileEntry; readonly score: number }[] = [];
    for (const entry of this.sort()) {
      const pausing = pause();
      if (pausing) {
        await pausing;
        if (!isNeeded()) return undefined;
      }
      if (!fits(entry, type) || seen.has(entry.identity)) continue;
      const score = words.length > 0 ? matchScore(MATCH_SCORE_MAP, entry, words) : 1;
      if (score === 0) continue;
      seen.add(entry.identity);
      found.push({ entry, score });
    }
    if (words.length > 0) found.sort((a, b) => b.score - a.score);
    const files = await this.open(found.slice(0, limit).map(({ entry }) => entry));
    return isNeeded() ? { files, count: found.length, isComplete } : undefined;
  }

  /** Returns the records, which are shared with the chats. */
  private async open(entries: readonly FileEntry[]): Promise<readonly FileData[]> {
    const ids = entries.map(({ messageID }) => messageID);
    const messages = readRows(await readRowsByID(ids.filter((id) => !this.records.has(id))));
    const files = filesStore.store(messages.map((message) => FileData.fromMessage(message)));
    const added = messages.map(({ id }, place) => [id, files[place]] as const);
    const all = new Map([...this.records, ...added]);
    const shown = ids.flatMap((id) => {
      const file = all.get(id);
      return file ? [[id, file] as const] : [];
    });
    this.records = new Map(shown);
    return shown.map(([, file]) => file);
  }
}
