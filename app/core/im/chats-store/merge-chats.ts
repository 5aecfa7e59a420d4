/** Merges the server's record of a chat with local data. */
import type { RawValues } from "@/core/db/entity";
import { Chat } from "@/core/im/chat";

/** Fields that have a rule below or are only managed locally. */
const OWN_RULE: ReadonlySet<string> = new Set([
  ...["gid", "id", "name", "members", "lastActiveTime", "lastAccessTime", "lastMessageInfo"],
  ...["lastReadMessageIndex", "bulletins", "localMessages", "theOtherMemberID", "editedDate"],
  // The user may have been added to the group again.
  "deleted",
]);

/** Saved members remain valid until the chat is edited on the server. */
const areMembersCurrent = (fresh: Chat, old: Chat): boolean => fresh.editedDate <= old.editedDate;

/**
 * @param fresh record that was created from `values`
 * @param values data from the server. Only missing fields are filled from `old`; false, 0, null and
 * "" are valid values.
 * @param old cached or saved record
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
  const accessTimes = [fresh, old].map((chat) => chat.$get("lastAccessTime") ?? 0);
  // Otherwise the time of the last activity would count as an access.
  if (accessTimes.some(Boolean)) fresh.lastAccessTime = Math.max(...accessTimes);
  if (old.theOtherMemberID) fresh.theOtherMemberID = old.theOtherMemberID;
  if (old.bulletins.length > 0) fresh.addBulletins(old.bulletins);
  // Messages that have arrived in the meantime can be newer than the chat list.
  const known = old.$get("lastMessageInfo");
  if (known && known.index > (fresh.$get("lastMessageInfo")?.index ?? 0)) {
    fresh.lastMessageInfo = known;
  }
  fresh.setLastReadMessageIndex(old.lastReadMessageIndex);
}

/**
 * Reads a saved chat. Its unsent messages are removed, because their ids are invalid after a
 * restart.
 */
export function readChatRow(row: RawValues): Chat | undefined {
  try {
    return new Chat({ ...row, localMessages: {} });
  } catch (error) {
    console.warn(`The saved chat "${row.gid}" is invalid and is skipped.`, error);
    return undefined;
  }
}
