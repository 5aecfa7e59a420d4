import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { scoreName, toSearchWords } from "@/core/im/chats-store/search";
import { membersStore } from "@/core/members/members-store";
import pinyin from "@/utils/pinyin";

export interface FoundChat {
  readonly gid: string;
  readonly score: number;
}

/**
 * The gids of what a search has found, the best first.
 *
 * @param members comes page by page: what is shown already keeps its place when further ones come
 * @param firstPage how many of them came first
 */
export function rankFound(
  text: string,
  chats: readonly FoundChat[],
  members: readonly number[],
  firstPage: number,
): readonly string[] {
  const words = toSearchWords(text);
  const scores = new Map(chats.map(({ gid, score }) => [gid, score]));
  const later: string[] = [];
  for (const [place, id] of members.entries()) {
    const gid = getOne2OneChatGid(id);
    if (scores.has(gid)) continue;
    if (place >= firstPage) {
      later.push(gid);
      continue;
    }
    const name = membersStore.peekCacheItem(id)?.displayName ?? "";
    scores.set(gid, scoreName(name, words) + scoreName(pinyin(name), words));
  }
  const best = [...scores].sort(([, a], [, b]) => b - a).map(([gid]) => gid);
  return [...best, ...later];
}
