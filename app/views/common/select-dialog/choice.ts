/** Choosing from a tree of groups: the choice stays in the order of choosing, whatever the tree shows. */
import type { ItemGroup } from "@/components/group-list";
import type { ListItemProps } from "@/components/list-item";
import { Chat } from "@/core/im/chat";
import type { Member } from "@/core/profile/member";

export interface PlainEntry extends Omit<ListItemProps, "id"> {
  readonly id: string | number;
}

export type SelectEntry = Chat | Member | PlainEntry;

/** A group without a title has no heading, and is always open. */
export type SelectGroup = ItemGroup<SelectEntry>;

export type EntryKey = string | number;

/** In the order of choosing. */
export type Choice = ReadonlyMap<EntryKey, SelectEntry>;

/** Chats that nobody has written in have no id yet. */
export const keyOf = (entry: SelectEntry): EntryKey =>
  entry instanceof Chat ? entry.gid : entry.id;

/** A chat is never one, though its type may be "group". */
export const isGroup = (entry: SelectEntry | SelectGroup): entry is SelectGroup =>
  !(entry instanceof Chat) &&
  (Reflect.get(entry, "type") === "group" || Boolean(Reflect.get(entry, "list")));

/** @param selections a list, or entries by key */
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

/** Chooses all that the group and those in it hold, or nothing of it when all of that is chosen. */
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
