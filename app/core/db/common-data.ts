/** Stores small values by type and key that only exist on this computer. */
import type { Table } from "dexie";
import { db } from ".";
import type { CommonRow } from "./database";

function openTable(): Table<CommonRow, number> {
  const table = db.database?.common;
  if (!table) throw new Error("No user database is open.");
  return table;
}

const rowsOf = (table: Table<CommonRow, number>, type: string, key: string) =>
  table.where("[type+key]").equals([type, key]);

export async function getCommonDataItem(type: string, key: string): Promise<unknown> {
  const row = await rowsOf(openTable(), type, key).first();
  return row?.value;
}

/** Sets a value. Without a value, the row is deleted. */
export interface CommonChange {
  readonly type: string;
  readonly key: string;
  readonly value?: unknown;
}

/** Applies all changes in one transaction. */
export async function changeCommonData(changes: readonly CommonChange[]): Promise<void> {
  const table = openTable();
  await table.db.transaction("rw", table, async () => {
    for (const { type, key, value } of changes) {
      await rowsOf(table, type, key).delete();
      if (value !== undefined) await table.add({ type, key, value });
    }
  });
}

export const putCommonDataItem = (type: string, key: string, value: unknown): Promise<void> =>
  changeCommonData([{ type, key, value }]);

export async function getCommonDataRows(types: readonly string[]): Promise<CommonChange[]> {
  return openTable().where("type").anyOf(types).toArray();
}

/** Returns all values of a type by key. */
export async function getCommonDataItems(type: string): Promise<Map<string, unknown>> {
  const rows = await openTable().where("type").equals(type).toArray();
  return new Map(rows.map(({ key, value }) => [key, value]));
}
