import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { scoreName } from "@/core/im/chats-store/search";
import { membersStore } from "@/core/members/members-store";
import pinyin from "@/utils/pinyin";
import { toSearchWords } from "@/utils/search-text";

/** Search scores by gid, the best first. */
export type ChatScores = ReadonlyMap<string, number>;

/**
 * Returns the gids of the search results, the best first.
 *
 * @param members results that are loaded page by page; those of later pages are added at the end
 * @param firstPage number of members on the first page
 */
export function rankFound(
  text: string,
  chats: ChatScores,
  members: readonly number[],
  firstPage: number,
): readonly string[] {
  const words = toSearchWords(text);
  const score = (id: number): number => {
    const name = membersStore.peekCacheItem(id)?.displayName ?? "";
    return scoreName(name, words) + scoreName(pinyin(name), words);
  };
  const isNew = ({ gid }: { gid: string }): boolean => !chats.has(gid);
  const people = members
    .slice(0, firstPage)
    .map((id) => ({ gid: getOne2OneChatGid(id), score: score(id) }))
    .filter(isNew)
    .sort((a, b) => b.score - a.score);
  const ranked: string[] = [];
  let place = 0;
  for (const [gid, own] of chats) {
    for (; (people[place]?.score ?? 0) > own; place++) ranked.push(people[place]?.gid ?? "");
    ranked.push(gid);
  }
  const later = members.slice(firstPage).map((id) => ({ gid: getOne2OneChatGid(id) }));
  const rest = [...people.slice(place), ...later.filter(isNew)];
  return [...ranked, ...rest.map(({ gid }) => gid)];
}
