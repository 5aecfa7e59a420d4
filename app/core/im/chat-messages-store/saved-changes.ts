/**
 * Lists the messages that were saved since the last update of the search index. The list is written
 * in the same transaction as the messages, so that none is missing after a crash.
 */
import type { Table } from "dexie";
import type { CommonRow, StoredRow } from "@/core/db/database";

export type IDsByChat = ReadonlyMap<string, ReadonlySet<number>>;

const SAVED_CHANGES = "savedChanges";

export function groupByChat(rows: readonly StoredRow[]): IDsByChat {
  const groups = new Map<string, Set<number>>();
  for (const { cgid, id } of rows) {
    const group = groups.get(String(cgid)) ?? new Set();
    groups.set(String(cgid), group.add(Number(id)));
  }
  return groups;
}

export async function addSavedChanges(
  common: Table<CommonRow, number>,
  rows: readonly StoredRow[],
): Promise<void> {
  await common.add({ type: SAVED_CHANGES, key: "", value: groupByChat(rows) });
}

export interface SavedChanges {
  readonly changes: readonly IDsByChat[];
  /** Removes these changes from the list. */
  forget(): Promise<void>;
}

export async function readSavedChanges(common: Table<CommonRow, number>): Promise<SavedChanges> {
  const rows = await common.where("type").equals(SAVED_CHANGES).toArray();
  return {
    changes: rows.map(({ value }) => value).filter((value) => value instanceof Map),
    forget: () => common.bulkDelete(rows.flatMap(({ id }) => id ?? [])),
  };
}
