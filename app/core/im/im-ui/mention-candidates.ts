/** Suggests members for mentions in a chat. */

import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
import { toSearchWords } from "@/utils/search-text";

const DEFAULT_LIMIT = 5;
/** Number of recent senders that can be found in chats whose members are unknown. */
const SEARCHED_SENDERS = 100;

export interface RecentMembersOptions {
  readonly limit?: number;
  /** Add members who haven't written recently until the limit is reached. */
  readonly fillRest?: boolean;
}

/** Returns the ids of the members who have written last, the latest first. */
export function getRecentMembersOfGroupChat(
  gid: string,
  options: number | RecentMembersOptions = {},
): number[] {
  const { limit = DEFAULT_LIMIT, fillRest = true } =
    typeof options === "number" ? { limit: options } : options;
  const chat = chatsStore.peekCacheItem(gid);
  if (!chat) return [];
  const { members } = chat;
  const found = new Set<number>();
  for (const index of chat.latestMessageIndexes.toReversed()) {
    if (found.size >= limit) break;
    const message = chatMessagesStore.getMessage(index, gid, "index");
    if (!message || message.isNotification) continue;
    const sender = Number(message.senderId);
    if (members.size === 0 || members.has(sender)) found.add(sender);
  }
  for (const id of fillRest ? members : []) {
    if (found.size >= limit) break;
    found.add(id);
  }
  return [...found];
}

/**
 * Returns the ids of members who match the text, the best match first.
 *
 * @param limit 0 means no limit
 */
export function searchMembersOfGroupChat(
  gid: string,
  text: string,
  limit = DEFAULT_LIMIT,
): number[] {
  const chat = chatsStore.peekCacheItem(gid);
  const words = toSearchWords(text);
  if (!chat || words.length === 0) return [];
  const { members } = chat;
  const candidates =
    members.size > 0 ? [...members] : getRecentMembersOfGroupChat(gid, SEARCHED_SENDERS);
  const found = candidates
    .map((id) => ({ id, score: membersStore.peekCacheItem(id)?.getMatchScore(words) ?? 0 }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ id }) => id);
  return limit > 0 ? found.slice(0, limit) : found;
}
