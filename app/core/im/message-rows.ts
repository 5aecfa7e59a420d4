/** Reading messages out of the user's database. */
import { db } from "@/core/db";
import type { StoredRow } from "@/core/db/database";

export interface QueryMessagesOptions {
  /** Newest id first; on unless set. */
  readonly reverse?: boolean;
  readonly offset?: number;
  /** 0 for all. */
  readonly limit?: number;
}

/** So many rows are read at once. */
const BLOCK = 1000;

export type RowFilter = (row: StoredRow) => boolean;

function selectRows(
  cgid: string | null | undefined,
  filter: RowFilter | null | undefined,
  { reverse = true, offset = 0, limit = 0 }: QueryMessagesOptions,
) {
  const table = db.messages;
  if (!table) return undefined;
  // Rows of one chat come by rising id: no sorting, which would load them all.
  let rows = cgid ? table.where("cgid").equals(cgid) : table.toCollection();
  if (reverse) rows = rows.reverse();
  if (filter) rows = rows.filter(filter);
  if (offset > 0) rows = rows.offset(offset);
  return limit > 0 ? rows.limit(limit) : rows;
}

/** The rows of a chat, or of all chats when it is empty. */
export async function queryRawMessagesFromDatabase(
  cgid?: string | null,
  filter?: RowFilter | null,
  options: QueryMessagesOptions = {},
): Promise<StoredRow[]> {
  return (await selectRows(cgid, filter, options)?.toArray()) ?? [];
}

export async function queryMessagesCountFromDatabase(
  cgid?: string | null,
  filter?: RowFilter | null,
  options: QueryMessagesOptions = {},
): Promise<number> {
  return (await selectRows(cgid, filter, { ...options, reverse: false })?.count()) ?? 0;
}

export async function readHighestMessageID(): Promise<number | undefined> {
  const [id] = (await db.messages?.toCollection().reverse().limit(1).primaryKeys()) ?? [];
  return id;
}

export async function readRowsByID(ids: readonly number[]): Promise<StoredRow[]> {
  const rows = (await db.messages?.bulkGet([...ids])) ?? [];
  return rows.filter((row) => row !== undefined);
}

/** @param unionIDs "<chat>@<index>" */
export async function readRowsByUnionID(unionIDs: readonly string[]): Promise<StoredRow[]> {
  return (await db.messages?.where("unionId").anyOf(unionIDs).toArray()) ?? [];
}

/** Pictures and files are few among many texts: only their own rows are read. Recalled ones are left out. */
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

/** The rows of a chat, the newest first, in blocks: nobody who writes waits for a whole chat to be read. */
export async function* readChatBackwards(cgid: string): AsyncGenerator<readonly StoredRow[]> {
  let before: number | undefined;
  for (;;) {
    const rows = await readBlockBefore(cgid, before);
    if (rows.length > 0) yield rows;
    const last = Number(rows.at(-1)?.id);
    if (rows.length < BLOCK || !last) return;
    before = last;
  }
}

/** The database's own cursor can go on from a place within an index. */
function readBlockBefore(cgid: string, before: number | undefined): Promise<StoredRow[]> {
  const table = db.messages;
  const database = table?.db.backendDB();
  if (!table || !database) return Promise.resolve([]);
  return new Promise((resolve, reject) => {
    const rows: StoredRow[] = [];
    const index = database.transaction(table.name).objectStore(table.name).index("cgid");
    const request = index.openCursor(cgid, "prev");
    let from = before;
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor) resolve(rows);
      else if (from !== undefined) {
        cursor.continuePrimaryKey(cgid, from - 1);
        from = undefined;
      } else if (rows.push(cursor.value) < BLOCK) cursor.continue();
      else resolve(rows);
    };
  });
}
