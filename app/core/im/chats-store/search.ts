/** Rates how well chats match a search. */

import type { Chat } from "@/core/im/chat";
import { getChatPinYinName } from "@/core/im/chat-helper";
import type { Member } from "@/core/profile/member";
import { toSearchText } from "@/utils/search-text";
import { caculateScore } from "@/utils/string-helper";

function scoreGid(word: string, chat: Chat): number {
  const name = chat.isGroupOrSystem ? caculateScore(word, toSearchText(chat.name)) : 0;
  const system = chat.isSystem ? caculateScore(word, "system") : 0;
  return 2 * (caculateScore(word, toSearchText(chat.gid)) + name + system);
}

/**
 * Words that begin with "#" also match the chat's gid, and words that begin with "@" the account.
 *
 * @param other the other member of a one-to-one chat, or null. If undefined, "@" is part of the
 * word.
 */
export function scoreChat(chat: Chat, words: readonly string[], other?: Member | null): number {
  const name = toSearchText(chat.name);
  const spelling = getChatPinYinName(chat);
  const contact = other ? toSearchText(`${other.email ?? ""}${other.mobile ?? ""}`) : "";
  let score = 0;
  for (const given of words) {
    const mark = given.length > 1 ? given[0] : "";
    const word = mark === "#" || (mark === "@" && other !== undefined) ? given.slice(1) : given;
    if (mark === "#") score += scoreGid(word, chat);
    if (mark === "@" && other) score += 2 * caculateScore(word, toSearchText(other.account));
    score += caculateScore(word, name) + caculateScore(word, spelling);
    score += caculateScore(word, contact);
  }
  return score;
}

/** Rates only the name, for members that the server has found. */
export const scoreName = (name: string, words: readonly string[]): number =>
  words.reduce((sum, word) => sum + caculateScore(word, toSearchText(name)), 0);

/** Returns the matching chats with their score, the best match first. */
export function rankChats(chats: readonly Chat[], scoreOf: (chat: Chat) => number): Chat[] {
  const found: Chat[] = [];
  for (const chat of chats) {
    chat.score = scoreOf(chat);
    if (chat.score > 0) found.push(chat);
  }
  return found.sort((a, b) => b.score - a.score);
}
