/**
 * Selection in a tree of groups. Keeps the order of selection, also for entries that the tree
 * doesn't show.
 */
import type { ItemGroup } from "@/components/group-list";
import type { ListItemProps } from "@/components/list-item";
import { Chat } from "@/core/im/chat";
import type { Member } from "@/core/profile/member";

export interface PlainEntry extends Omit<ListItemProps, "id"> {
  readonly id: string | number;
}

export type SelectEntry = Chat | Member | PlainEntry;

/** Groups without a title have no heading and can't be collapsed. */
export type SelectGroup = ItemGroup<SelectEntry>;

export type EntryKey = string | number;

/** Sorted in the order of selection. */
export type Choice = ReadonlyMap<EntryKey, SelectEntry>;

/** New chats have no id yet, so the gid is used. */
export const keyOf = (entry: SelectEntry): EntryKey =>
  entry instanceof Chat ? entry.gid : entry.id;

/** Chats aren't groups of the tree, although their type can be "group". */
export const isGroup = (entry: SelectEntry | SelectGroup): entry is SelectGroup =>
  !(entry instanceof Chat) &&
  (Reflect.get(entry, "type") === "group" || Boolean(Reflect.get(entry, "list")));

/** @param selections a list or a map of entries by key */
export const toChoice = (
  selections: readonly SelectEntry[] | Choice | Readonly<Record<EntryKey, SelectEntry>>,
): Choice => {
  const entries = selections instanceof Map ? [...selections.values()] : Object.values(selections);
  return new Map(entries.map((entry) => [keyOf(entry), entry]));
};

export function toggleEntry(choice: Choice, entry: SelectEntry): Choice {
  const changed = new Map(choice);
  const key = keyOf(entry);
  if (!changed.delete(key)) changed.set(key, entry);
  return changed;
}

const listLeaves = ({ list }: SelectGroup): readonly SelectEntry[] =>
  list?.flatMap((entry) => (isGroup(entry) ? listLeaves(entry) : [entry])) ?? [];

export const isGroupChosen = (choice: Choice, group: SelectGroup): boolean =>
  listLeaves(group).every((entry) => choice.has(keyOf(entry)));

/** Selects all entries of a group and its subgroups, or deselects them if all are selected. */
export function toggleGroup(choice: Choice, group: SelectGroup): Choice {
  const changed = new Map(choice);
  const isChosen = isGroupChosen(choice, group);
  for (const entry of listLeaves(group)) {
    const key = keyOf(entry);
    if (isChosen) changed.delete(key);
    else if (!changed.has(key)) changed.set(key, entry);
  }
  return changed;
}
