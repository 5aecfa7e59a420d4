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
