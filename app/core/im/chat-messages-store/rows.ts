/** Reads messages from the user's database. */
import type { Table } from "dexie";
import { db } from "@/core/db";
import type { StoredRow } from "@/core/db/database";
import { TYPES } from "@/core/im/chat-message/kinds";

export interface QueryMessagesOptions {
  /** Newest id first. Default: true. */
  readonly reverse?: boolean;
  readonly offset?: number;
  /** 0 means no limit. */
  readonly limit?: number;
  /** Checked between blocks. After an abort, the rows that were found so far are returned. */
  readonly isAborted?: () => boolean;
}

export type RowFilter = (row: StoredRow) => boolean;

/**
 * Number of rows that are read at once. The first blocks are smaller, because they are often
 * sufficient.
 */
const BLOCK = 1000;
const FIRST_BLOCK = 100;

function selectRows(
  cgid: string | null | undefined,
  filter: RowFilter | null | undefined,
  { reverse = true, offset = 0, limit = 0 }: QueryMessagesOptions,
) {
  const table = db.messages;
  if (!table) return undefined;
  // The rows of a chat are already sorted by id. Sorting them would load all of them.
  let rows = cgid ? table.where("cgid").equals(cgid) : table.toCollection();
  if (reverse) rows = rows.reverse();
  if (filter) rows = rows.filter(filter);
  if (offset > 0) rows = rows.offset(offset);
  return limit > 0 ? rows.limit(limit) : rows;
}

/** Calls `visit` for the matching rows of a chat, the newest first. */
export async function visitRowsBackwards(
  cgid: string,
  filter: RowFilter | null | undefined,
  { offset = 0, limit = 0, isAborted }: QueryMessagesOptions,
  visit: (row: StoredRow) => void,
): Promise<void> {
  const end = limit > 0 ? offset + limit : Number.POSITIVE_INFINITY;
  let passed = 0;
  let before: number | undefined;
  for (let size = filter ? FIRST_BLOCK : Math.min(end, BLOCK); ; size = Math.min(4 * size, BLOCK)) {
    const rows = await readBlockBefore(cgid, before, size);
    for (const row of rows) {
      if (filter && !filter(row)) continue;
      if (passed++ >= offset) visit(row);
      if (passed === end) return;
    }
    before = Number(rows.at(-1)?.id);
    if (rows.length < size || !before || isAborted?.()) return;
  }
}

function readBlockBefore(
  cgid: string,
  before: number | undefined,
  size: number,
): Promise<StoredRow[]> {
  const { messages } = db;
  const from = before === undefined ? undefined : before - 1;
  return messages
    ? readBlock(messages, cgid, { direction: "prev", from, size })
    : Promise.resolve([]);
}

interface Block {
  /** Field whose value the messages share. Default: the chat. */
  readonly index?: "cgid" | "contentType";
  readonly direction: "next" | "prev";
  /** The first id to read. */
  readonly from: number | undefined;
  readonly size: number;
}

/**
 * Each block has its own transaction, so that writes don't have to wait until a whole chat is read.
 */
export function readBlock(
  table: Table<StoredRow, number>,
  value: string,
  { index = "cgid", direction, from, size }: Block,
): Promise<StoredRow[]> {
  return new Promise((resolve, reject) => {
    const rows: StoredRow[] = [];
    const store = table.db.backendDB().transaction(table.name).objectStore(table.name);
    const request = store.index(index).openCursor(value, direction);
    const isBefore = (id: number): boolean =>
      from !== undefined && (direction === "next" ? id < from : id > from);
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor) resolve(rows);
      else if (from !== undefined && isBefore(Number(cursor.primaryKey))) {
        // Only the native cursor can continue from a position within an index.
        cursor.continuePrimaryKey(value, from);
      } else if (rows.push(cursor.value) < size) cursor.continue();
      else resolve(rows);
    };
  });
}

/** Returns the rows of a chat, or of all chats if `cgid` is empty. */
export async function queryRawMessagesFromDatabase(
  cgid?: string | null,
  filter?: RowFilter | null,
  options: QueryMessagesOptions = {},
): Promise<StoredRow[]> {
  if (!cgid || options.reverse === false) {
    return (await selectRows(cgid, filter, options)?.toArray()) ?? [];
  }
  const rows: StoredRow[] = [];
  await visitRowsBackwards(cgid, filter, options, (row) => rows.push(row));
  return rows;
}

export async function queryMessagesCountFromDatabase(
  cgid?: string | null,
  filter?: RowFilter | null,
  options: QueryMessagesOptions = {},
): Promise<number> {
  if (!cgid || !filter) {
    return (await selectRows(cgid, filter, { ...options, reverse: false })?.count()) ?? 0;
  }
  let count = 0;
  await visitRowsBackwards(cgid, filter, options, () => count++);
  return count;
}

/** Ignores notifications, because those of extensions have higher ids than all messages. */
export async function readHighestMessageID(): Promise<number | undefined> {
  const isMessage: RowFilter = ({ type }) => type !== TYPES.notification && type !== TYPES.notify;
  const newest = await db.messages?.toCollection().reverse().filter(isMessage).first();
  return newest && Number(newest.id);
}

export async function readRowsByID(ids: readonly number[]): Promise<StoredRow[]> {
  const rows = (await db.messages?.bulkGet([...ids])) ?? [];
  return rows.filter((row) => row !== undefined);
}

/** Returns the gids that belong to saved messages. */
export async function findSavedGids(gids: readonly string[]): Promise<unknown[]> {
  return (await db.messages?.where("gid").anyOf(gids).uniqueKeys()) ?? [];
}

/** @param unionIDs "<chat>@<index>" */
export async function readRowsByUnionID(unionIDs: readonly string[]): Promise<StoredRow[]> {
  return (await db.messages?.where("unionId").anyOf(unionIDs).toArray()) ?? [];
}

/**
 * Only reads the rows of these types, because pictures and files are rare among texts. Recalled
 * messages are omitted.
 */
export async function readRowsOfContentTypes(
  types: readonly string[],
  cgid: string | null | undefined,
  { reverse = true, offset = 0, limit = 0 }: QueryMessagesOptions = {},
): Promise<StoredRow[]> {
  const table = db.messages;
  if (!table) return [];
  const findIDs = (index: string, value: string) => table.where(index).equals(value).primaryKeys();
  const ids = (await Promise.all(types.map((type) => findIDs("contentType", type)))).flat();
  const ofChat = cgid ? new Set(await findIDs("cgid", cgid)) : undefined;
  const wanted = ofChat ? ids.filter((id) => ofChat.has(id)) : ids;
  wanted.sort((a, b) => (reverse ? b - a : a - b));
  const end = limit > 0 ? offset + limit : Number.POSITIVE_INFINITY;
  const rows: StoredRow[] = [];
  for (let start = 0; start < wanted.length && rows.length < end; start += BLOCK) {
    const read = await readRowsByID(wanted.slice(start, start + BLOCK));
    for (const row of read) if (!row.deleted) rows.push(row);
  }
  return rows.slice(offset, end);
}

/**
 * Reads all messages of these types, the newest first. Starts with a small block, so that the
 * newest ones are there soon.
 */
export async function* readBlocksOfContentTypes(
  types: readonly string[],
): AsyncGenerator<readonly StoredRow[]> {
  const { messages } = db;
  if (!messages) return;
  /** Rows of each type that were read but not returned yet. */
  let sources = types.map((type) => ({
    type,
    rows: [] as readonly StoredRow[],
    from: Number.POSITIVE_INFINITY,
  }));
  for (let size = FIRST_BLOCK; sources.length > 0; size = BLOCK) {
    sources = await Promise.all(
      sources.map(async (source) => {
        if (source.rows.length > 0) return source;
        const from = Number.isFinite(source.from) ? source.from : undefined;
        const place = { index: "contentType", direction: "prev", from, size } as const;
        const rows = await readBlock(messages, source.type, place);
        const isLast = rows.length < size;
        return { ...source, rows, from: isLast ? 0 : Number(rows.at(-1)?.id) - 1 };
      }),
    );
    // Older rows have to wait for the next block of the type that was read the least far.
    const complete = Math.max(...sources.map(({ from }) => from));
    const isReady = ({ id }: StoredRow): boolean => Number(id) > complete;
    yield sources
      .flatMap(({ rows }) => rows.filter(isReady))
      .sort((a, b) => Number(b.id) - Number(a.id));
    sources = sources
      .map((source) => ({ ...source, rows: source.rows.filter((row) => !isReady(row)) }))
      .filter(({ rows, from }) => rows.length > 0 || from > 0);
  }
}
