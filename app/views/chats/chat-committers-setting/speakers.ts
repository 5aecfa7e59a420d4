/** Converts the setting for who can write in a group. */
import type { Chat, CommittersType } from "@/core/im/chat";
import type { Person } from "@/core/im/chat/permissions";

/** Empty for everybody, a constant for the admins, or the ids of the selected members. */
export type Committers = string | ReadonlySet<number>;

/** Returns the initial selection: the current list of members who can write, or the admins. */
export function startWhitelist(chat: Chat, members: readonly Person[]): ReadonlySet<number> {
  const { whitelist } = chat;
  if (whitelist && whitelist.size > 0) return whitelist;
  return new Set(members.filter((member) => chat.isAdmin(member)).map(({ id }) => id));
}

export function committersOf(type: CommittersType, whitelist: ReadonlySet<number>): Committers {
  if (type === "whitelist") return whitelist;
  return type === "admins" ? "$ADMINS" : "";
}
