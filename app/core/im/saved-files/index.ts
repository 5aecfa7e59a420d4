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
import { matchScore } from "@/utils/search-score";
import { toSearchWords } from "@/utils/search-text";
import { FILE_TYPES, FileEntry } from "./file-entry";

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

/** Milliseconds in which changes are collected, because messages are often saved in groups. */
const GATHERING = 100;
/**
 * Each change leads to a search. This limits the share of time that they take while a history is
 * downloaded.
 */
const REST_PER_SEARCH = 20;

const LONGEST_WAIT_FOR_IDLE = 1000;

/** Milliseconds of work after which other tasks get their turn. */
const TURN = 10;
/** Number of files that are searched before the time is checked. */
const BLOCK = 500;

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
  /** By message. Null for recalled messages and emoji. */
  private readonly entries = new Map<number, FileEntry | null>();
  private newestFirst: readonly FileEntry[] | undefined;
  private records: ReadonlyMap<number, FileData> = new Map();
  private isComplete = false;
  private isClosed = false;
  /** The running search. */
  private answering: Promise<unknown> | undefined;
  private restEnd = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly subscription = chatMessagesStore.subscribeMessagesSaved((rows) => {
    if (this.follow(rows)) this.announceSoon();
  });

  /** @param onChange called after files were added or removed */
  constructor(private readonly onChange: () => void) {}

  private announceSoon(): void {
    this.timer ??= setTimeout(
      () => {
        this.timer = undefined;
        this.onChange();
      },
      Math.max(GATHERING, this.restEnd - performance.now()),
    );
  }

  /** Reads the saved messages. The newest files can be found soon, all of them after it resolves. */
  async read(): Promise<void> {
    let isFirst = true;
    for await (const rows of readBlocksOfContentTypes(FILE_TYPES)) {
      if (this.isClosed) return;
      for (const row of rows) {
        const id = Number(row.id);
        // Messages that were saved in the meantime are newer than this row.
        if (!this.entries.has(id)) this.entries.set(id, FileEntry.read(row));
      }
      this.newestFirst = undefined;
      if (isFirst) this.onChange();
      else this.announceSoon();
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
    clearTimeout(this.timer);
    chatMessagesStore.unsubscribeMessagesSaved(this.subscription);
  }

  private follow(rows: readonly StoredRow[]): boolean {
    let isChanged = false;
    for (const row of rows) {
      const id = Number(row.id);
      if (!FILE_TYPES.includes(String(row.contentType)) && !this.entries.has(id)) continue;
      this.entries.set(id, FileEntry.read(row));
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
    const start = performance.now();
    const answering = this.search(question, limit, isNeeded);
    this.answering = answering;
    try {
      return await answering;
    } finally {
      if (this.answering === answering) this.answering = undefined;
      const end = performance.now();
      this.restEnd = end + REST_PER_SEARCH * (end - start);
    }
  }

  private async search(
    { search, type }: FilesQuestion,
    limit: number,
    isNeeded: () => boolean,
  ): Promise<FoundFiles | undefined> {
    const { isComplete } = this;
    const words = toSearchWords(search);
    if (words.length > 0 && !isComplete) return undefined;
    const pause = takeTurns();
    /** Forwarded files are listed once. */
    const seen = new Set<unknown>();
    const found: FileEntry[] = [];
    const scores = new Map<FileEntry, number>();
    const entries = this.sort();
    for (let start = 0; start < entries.length; start += BLOCK) {
      await pause();
      if (!isNeeded()) return undefined;
      for (const entry of entries.slice(start, start + BLOCK)) {
        if (!fits(entry, type) || seen.has(entry.identity)) continue;
        if (words.length > 0) {
          const score = matchScore(MATCH_SCORE_MAP, entry, words);
          if (score === 0) continue;
          scores.set(entry, score);
        }
        seen.add(entry.identity);
        found.push(entry);
      }
    }
    if (words.length > 0) found.sort((a, b) => (scores.get(b) ?? 0) - (scores.get(a) ?? 0));
    const files = await this.open(found.slice(0, limit));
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
