/** Who may speak in a group, as its settings hold it. */
import type { Chat, CommittersType } from "@/core/im/chat";
import type { Person } from "@/core/im/chat/permissions";

/** Empty for everybody, a mark for the admins, or the ids of those who may. */
export type Committers = string | ReadonlySet<number>;

/** Who is ticked at first: those who may speak alone now, or else the admins. */
export function startWhitelist(chat: Chat, members: readonly Person[]): ReadonlySet<number> {
  const { whitelist } = chat;
  if (whitelist && whitelist.size > 0) return whitelist;
  return new Set(members.filter((member) => chat.isAdmin(member)).map(({ id }) => id));
}

export function committersOf(type: CommittersType, whitelist: ReadonlySet<number>): Committers {
  if (type === "whitelist") return whitelist;
  return type === "admins" ? "$ADMINS" : "";
}
