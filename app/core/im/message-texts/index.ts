/**
 * Search index of all messages. It only finds messages that may match. It is created while the user
 * isn't typing, and updated when messages are saved.
 */
import type { Table } from "dexie";
import { db, onInitedDatabase } from "@/core/db";
import type { CommonRow, StoredRow } from "@/core/db/database";
import { asStop, type Stop } from "@/core/events";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import {
  groupByChat,
  type IDsByChat,
  readSavedChanges,
} from "@/core/im/chat-messages-store/saved-changes";
import { delay } from "@/utils/delay";
import { QuietTimer } from "@/utils/quiet-timer";
import { type Coverage, TextBlocks } from "./text-blocks";

/** Sorts after the gids of all chats. */
const ALL_CHATS = "\uffff";
const NOTHING: Coverage = { lastChat: "", highestID: 0 };

/** Pause after a key press or a search before the work continues, in milliseconds. */
const QUIET = 1000;
const LONGEST_WAIT_FOR_IDLE = 1000;
/** Collects messages, because each change rewrites a whole block. */
const GATHERING = { pause: 5000, longestWait: 60_000 } as const;

function mergeChanges(changes: readonly IDsByChat[]): Map<string, Set<number>> {
  const merged = new Map<string, Set<number>>();
  for (const [cgid, ids] of changes.flatMap((change) => [...change])) {
    const all = merged.get(cgid) ?? new Set();
    for (const id of ids) all.add(id);
    merged.set(cgid, all);
  }
  return merged;
}

const findHighest = (changes: readonly IDsByChat[], highest: number): number =>
  changes
    .flatMap((change) => [...change.values()])
    .reduce((max, ids) => [...ids].reduce((a, b) => Math.max(a, b), max), highest);

export class MessageTexts {
  private blocks: TextBlocks | null = null;
  private common: Table<CommonRow, number> | null = null;
  private coverage = NOTHING;
  /** Saved messages that aren't in the blocks yet. */
  private changes: IDsByChat[] = [];
  private working: Promise<void> | undefined;
  private quietSince = 0;
  private readonly timer = new QuietTimer(() => void this.catchUp(), GATHERING);

  async open(identify: string): Promise<void> {
    this.close();
    const { common = null, chatMessages } = db.database ?? {};
    if (!common || !chatMessages) return;
    try {
      const blocks = await TextBlocks.open(identify, chatMessages);
      const { changes } = await readSavedChanges(common);
      const [highestID = 0] = await chatMessages.toCollection().reverse().limit(1).primaryKeys();
      const saved = (await blocks.readCoverage()) ?? NOTHING;
      // Otherwise an older client has saved messages, or the database was replaced.
      const isFollowed = findHighest(changes, saved.highestID) === highestID;
      if (!isFollowed) await blocks.clear();
      this.coverage = isFollowed ? saved : { ...NOTHING, highestID };
      this.changes = [...changes];
      this.common = common;
      this.blocks = blocks;
      this.timer.restart();
    } catch (error) {
      console.warn("The search index can't be opened. Searches are slower.", error);
    }
  }

  close(): void {
    this.timer.cancel();
    this.blocks?.close();
    this.blocks = null;
    this.changes = [];
  }

  follow(rows: readonly StoredRow[]): void {
    if (!this.blocks) return;
    this.changes.push(groupByChat(rows));
    this.timer.restart();
  }

  /** Delays the work while the user types or searches. */
  holdBack(): void {
    this.quietSince = performance.now() + QUIET;
  }

  /**
   * Returns the ids of a chat's messages that may match, the newest first. Returns undefined if the
   * chat isn't indexed completely yet.
   *
   * @param minDate older messages can be missing
   */
  async find(
    cgid: string,
    clues: readonly string[],
    { minDate, isAborted }: { minDate: number; isAborted: () => boolean },
  ): Promise<number[] | undefined> {
    const { blocks } = this;
    if (!blocks || cgid > this.coverage.lastChat) return undefined;
    this.holdBack();
    // Must be read before the blocks, because changes are removed once the blocks contain them.
    const ids = new Set(this.changes.flatMap((change) => [...(change.get(cgid) ?? [])]));
    try {
      for (const id of await blocks.find(cgid, clues, minDate, isAborted)) ids.add(id);
    } catch (error) {
      console.warn("The search index can't be read. This search is slower.", error);
      return undefined;
    }
    return [...ids].sort((a, b) => b - a);
  }

  /** Resolves when the blocks contain all saved messages, or when writing has failed. */
  catchUp(pause = () => this.waitForQuiet()): Promise<void> {
    const { blocks, common } = this;
    if (!blocks || !common) return Promise.resolve();
    this.working ??= this.work(blocks, common, pause)
      .catch((error: unknown) => {
        if (blocks === this.blocks) console.warn("The search index could not be updated.", error);
      })
      .finally(() => {
        this.working = undefined;
        // Another account has logged in in the meantime.
        if (this.blocks && blocks !== this.blocks) this.timer.restart();
      });
    return this.working;
  }

  private async work(
    blocks: TextBlocks,
    common: Table<CommonRow, number>,
    pause: () => Promise<void>,
  ): Promise<void> {
    const takeTurn = async (): Promise<void> => {
      await pause();
      if (blocks !== this.blocks) throw new Error("The account has changed.");
    };
    const cover = async (coverage: Partial<Coverage>): Promise<void> => {
      const next = { ...this.coverage, ...coverage };
      await blocks.saveCoverage(next);
      if (blocks === this.blocks) this.coverage = next;
    };
    while (this.coverage.lastChat !== ALL_CHATS) {
      await takeTurn();
      const cgid = await blocks.findNextChat(this.coverage.lastChat);
      if (cgid !== undefined) await blocks.build(cgid, takeTurn);
      await cover({ lastChat: cgid ?? ALL_CHATS });
    }
    while (this.changes.length > 0) {
      const { length } = this.changes;
      const { changes, forget } = await readSavedChanges(common);
      for (const [cgid, ids] of mergeChanges(changes)) {
        await takeTurn();
        await blocks.update(cgid, ids);
      }
      await takeTurn();
      await cover({ highestID: findHighest(changes, this.coverage.highestID) });
      await forget();
      this.changes.splice(0, length);
    }
  }

  private async waitForQuiet(): Promise<void> {
    for (let rest = 1; rest > 0; ) {
      rest = this.quietSince - performance.now();
      if (rest > 0) await delay(rest);
    }
    await new Promise((resolve) => {
      requestIdleCallback(resolve, { timeout: LONGEST_WAIT_FOR_IDLE });
    });
  }
}

export const messageTexts = new MessageTexts();

/** Updates the texts when messages of the logged-in account are saved. */
export function startMessageTexts(): Stop {
  const holdBack = () => messageTexts.holdBack();
  addEventListener("keydown", holdBack, { capture: true, passive: true });
  const saved = chatMessagesStore.subscribeMessagesSaved((rows) => messageTexts.follow(rows));
  return asStop(
    () => removeEventListener("keydown", holdBack, { capture: true }),
    () => chatMessagesStore.unsubscribeMessagesSaved(saved),
    onInitedDatabase((identify) => messageTexts.open(identify)),
    () => messageTexts.close(),
  );
}
