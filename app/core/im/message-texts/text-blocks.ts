/**
 * The database with the texts of an account's messages. It is separate from the messages, because older
 * versions of the client delete databases with a version that they don't know.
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
  /** The latest date, so that older blocks aren't read. */
  readonly latest: number;
  readonly entries: string;
}

/** Up to where the texts match the messages. */
export interface Coverage {
  /** All chats up to this one, in the order of their gids, have blocks. */
  readonly lastChat: string;
  /** The highest id of all messages, to notice messages that were saved by an older client. */
  readonly highestID: number;
}

/** Each change writes a whole block again, so they are small. */
const BLOCK_SIZE = 512;

/** Number of blocks per request. Small, so that typing isn't delayed. */
const READ_AT_ONCE = 16;

const BY_DATE = "[cgid+latest+first]";
const COVERAGE = "coverage";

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

  /** Reads the messages again in all blocks that one of the ids belongs to. */
  async update(cgid: string, ids: Iterable<number>): Promise<void> {
    const firsts = (await this.of(cgid).primaryKeys()).map(([, first]) => first);
    // Messages before the first block get blocks of their own.
    const bounds = [0, ...firsts, Number.POSITIVE_INFINITY];
    let done = 0;
    for (const id of [...ids].sort((a, b) => a - b)) {
      if (id < done) continue;
      const next = bounds.findIndex((bound) => bound > id);
      done = bounds[next] ?? Number.POSITIVE_INFINITY;
      await this.replace(cgid, bounds[next - 1] ?? 0, done);
    }
  }

  /** In one transaction, so that a search finds either the old blocks or the new ones. */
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

  /** Returns the ids of a chat's messages that may match, in no order. */
  async find(
    cgid: string,
    clues: readonly string[],
    minDate: number,
    isAborted: () => boolean,
  ): Promise<number[]> {
    const ids: number[] = [];
    // Without the library, which takes longer than the request where there are thousands of chats. All
    // in one transaction, because messages can move to other blocks.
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
