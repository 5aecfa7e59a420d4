/**
 * Database with the texts of an account's messages. It is separate from the messages, because older
 * clients delete databases with an unknown version.
 */
import type { Dexie, Table } from "dexie";
import type { StoredRow } from "@/core/db/database";
import { readBlock } from "@/core/im/chat-messages-store/rows";
import { createEntry, findEntries } from "./entries";

/** Consecutive messages of a chat. */
interface TextBlock {
  readonly cgid: string;
  /** The lowest id. The block extends to the next one. */
  readonly first: number;
  /** The latest date of a message, so that blocks before the searched period aren't read. */
  readonly latest: number;
  readonly entries: string;
}

/** The part of the messages that is already indexed. */
export interface Coverage {
  /** The last indexed chat. Chats are indexed in the order of their gids. */
  readonly lastChat: string;
  /** The highest id of all messages, to detect messages that were saved by an older client. */
  readonly highestID: number;
}

/** Small, because each change rewrites a whole block. */
const BLOCK_SIZE = 256;

/**
 * Number of blocks per request. Small, because the browser needs more time for the same blocks in
 * answers of several hundred kilobytes, and so that typing isn't delayed.
 */
const READ_AT_ONCE = 4;

const BY_DATE = "[cgid+latest+first]";
/** Change this if entries are created differently, so that all blocks are created again. */
const COVERAGE = "coverage 2";

const settle = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function createBlock(cgid: string, rows: readonly StoredRow[]): TextBlock {
  return {
    cgid,
    first: Number(rows[0]?.id),
    latest: Math.max(...rows.map(({ date }) => Number(date) || 0)),
    entries: rows.map(createEntry).join(""),
  };
}

export class TextBlocks {
  private constructor(
    private readonly database: Dexie,
    private readonly messages: Table<StoredRow, number>,
    private readonly blocks: Table<TextBlock, [string, number]>,
    private readonly states: Table<Coverage, string>,
  ) {}

  /** @param messages the table with the account's messages */
  static async open(identify: string, messages: Table<StoredRow, number>): Promise<TextBlocks> {
    const { Dexie: Library } = await import("dexie");
    const database = new Library(`${identify}::texts`);
    database.version(1).stores({ blocks: `[cgid+first],${BY_DATE}`, states: "" });
    await database.open();
    return new TextBlocks(database, messages, database.table("blocks"), database.table("states"));
  }

  close(): void {
    this.database.close();
  }

  async clear(): Promise<void> {
    await Promise.all([this.states.clear(), this.blocks.clear()]);
  }

  readCoverage(): Promise<Coverage | undefined> {
    return this.states.get(COVERAGE);
  }

  async saveCoverage(coverage: Coverage): Promise<void> {
    await this.states.put(coverage, COVERAGE);
  }

  async findNextChat(after: string): Promise<string | undefined> {
    const [cgid] = await this.messages.where("cgid").above(after).limit(1).keys();
    return cgid === undefined ? undefined : String(cgid);
  }

  private read(cgid: string, from: number): Promise<StoredRow[]> {
    return readBlock(this.messages, cgid, { direction: "next", from, size: BLOCK_SIZE });
  }

  private of(cgid: string, from = 0, to = Number.POSITIVE_INFINITY) {
    return this.blocks.where("[cgid+first]").between([cgid, from], [cgid, to]);
  }

  /** Creates the blocks of a chat. Waits for `pause` before each of them. */
  async build(cgid: string, pause: () => Promise<void>): Promise<void> {
    await this.of(cgid).delete();
    for (let from = 0, isLast = false; !isLast; ) {
      await pause();
      const rows = await this.read(cgid, from);
      isLast = rows.length < BLOCK_SIZE;
      if (rows.length > 0) await this.blocks.put(createBlock(cgid, rows));
      from = Number(rows.at(-1)?.id) + 1;
    }
  }

  /** Recreates all blocks that contain one of the ids. */
  async update(cgid: string, ids: Iterable<number>): Promise<void> {
    const firsts = (await this.of(cgid).primaryKeys()).map(([, first]) => first);
    // Messages before the first block get separate blocks.
    const bounds = [0, ...firsts, Number.POSITIVE_INFINITY];
    let done = 0;
    for (const id of [...ids].sort((a, b) => a - b)) {
      if (id < done) continue;
      const next = bounds.findIndex((bound) => bound > id);
      done = bounds[next] ?? Number.POSITIVE_INFINITY;
      await this.replace(cgid, bounds[next - 1] ?? 0, done);
    }
  }

  /** Uses one transaction, so that a search finds either the old or the new blocks. */
  private async replace(cgid: string, from: number, to: number): Promise<void> {
    const blocks: TextBlock[] = [];
    for (let next = from, isLast = false; !isLast; ) {
      const read = await this.read(cgid, next);
      const rows = read.filter(({ id }) => Number(id) < to);
      isLast = rows.length < BLOCK_SIZE;
      if (rows.length > 0) blocks.push(createBlock(cgid, rows));
      next = Number(rows.at(-1)?.id) + 1;
    }
    await this.database.transaction("rw", this.blocks, async () => {
      await this.of(cgid, from, to).delete();
      await this.blocks.bulkPut(blocks);
    });
  }

  /** Returns the ids of a chat's messages that may match, in any order. */
  async find(
    cgid: string,
    clues: readonly string[],
    minDate: number,
    isAborted: () => boolean,
  ): Promise<number[]> {
    const ids: number[] = [];
    // Uses the native API, because the library's overhead exceeds the request itself for thousands
    // of chats. All requests share one transaction, because messages can move to other blocks.
    const store = this.database.backendDB().transaction("blocks").objectStore("blocks");
    const index = store.index(BY_DATE);
    for (let after = [cgid, minDate], isLast = false; !isLast && !isAborted(); ) {
      const range = IDBKeyRange.bound(after, [cgid, Number.POSITIVE_INFINITY], true);
      const blocks: TextBlock[] = await settle(index.getAll(range, READ_AT_ONCE));
      for (const { entries } of blocks) for (const id of findEntries(entries, clues)) ids.push(id);
      isLast = blocks.length < READ_AT_ONCE;
      const { latest = 0, first = 0 } = blocks.at(-1) ?? {};
      after = [cgid, latest, first];
    }
    return ids;
  }
}
