/** How the server's record of a chat and what is known here already become one. */
import type { RawValues } from "@/core/db/entity";
import { Chat } from "@/core/im/chat";

/** Decided below, or a matter of this machine alone. */
const OWN_RULE: ReadonlySet<string> = new Set([
  ...["gid", "id", "name", "members", "lastActiveTime", "lastAccessTime", "lastMessageInfo"],
  ...["lastReadMessageIndex", "bulletins", "localMessages", "theOtherMemberID", "editedDate"],
  // Whoever was taken back into a group is in it again.
  "deleted",
]);

/** An old member list is good for as long as the chat was not edited on the server. */
const areMembersCurrent = (fresh: Chat, old: Chat): boolean => fresh.editedDate <= old.editedDate;

/**
 * @param fresh made of `values`
 * @param values as the server sent them: false, 0, null and "" are answers, only a missing field is none
 * @param old the chat as it was held, or read from its row
 */
export function mergeChat(fresh: Chat, values: RawValues, old: Chat): void {
  for (const [name, value] of Object.entries(old.$)) {
    if (!OWN_RULE.has(name) && values[name] === undefined && value !== undefined) {
      fresh.$set(name, value);
    }
  }
  if (fresh.members.size === 0 && areMembersCurrent(fresh, old)) fresh.setMembers(old.members);
  if (!fresh.name) fresh.name = old.name;
  if (fresh.editedDate === 0) fresh.editedDate = old.editedDate;
  fresh.lastActiveTime = Math.max(fresh.lastActiveTime, old.lastActiveTime);
  fresh.lastAccessTime = Math.max(fresh.lastAccessTime, old.lastAccessTime);
  if (old.theOtherMemberID) fresh.theOtherMemberID = old.theOtherMemberID;
  if (old.bulletins.length > 0) fresh.addBulletins(old.bulletins);
  // What came meanwhile, or was told of this chat before its list entry was written.
  const known = old.$get("lastMessageInfo");
  if (known && known.index > (fresh.$get("lastMessageInfo")?.index ?? 0)) {
    fresh.lastMessageInfo = known;
  }
  fresh.setLastReadMessageIndex(old.lastReadMessageIndex);
}

/** A chat as it was saved. Unsent messages live in memory: their ids lead nowhere after a restart. */
export function readChatRow(row: RawValues): Chat | undefined {
  try {
    return new Chat({ ...row, localMessages: {} });
  } catch (error) {
    console.warn(`The saved chat "${row.gid}" can't be read and is left out.`, error);
    return undefined;
  }
}
