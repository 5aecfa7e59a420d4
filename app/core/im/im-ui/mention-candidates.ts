/** Whom somebody is likely to mention in a chat. */

import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { toSearchWords } from "@/core/im/chats-store/search";
import { membersStore } from "@/core/members/members-store";

const DEFAULT_LIMIT = 5;
/** In chats that don't tell their members, so many who wrote last can be found. */
const SEARCHED_SENDERS = 100;

export interface RecentMembersOptions {
  readonly limit?: number;
  /** Fill up with members who haven't written lately. */
  readonly fillRest?: boolean;
}

/** Ids of those who wrote last, the latest first. */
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
 * Ids of members who answer the text, the best match first.
 *
 * @param limit 0 for all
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
