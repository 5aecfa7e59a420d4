/** Loads the offered chats page by page. Members are offered as one-to-one chats. */
import { useEffect, useMemo, useState } from "react";
import { getOne2OneChatGid, getOne2OneMemberID } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import type { ChatsFilter } from "@/views/chats/chats-menu";
import { getRecentGids } from "@/views/chats/use-chat/use-recent-chats";
import useOfferedMembers from "@/views/common/members-select-dialog/use-offered-members";
import { type ChatScores, rankFound } from "./rank-found";

export interface ChatsQuestion {
  readonly type: ChatsFilter;
  readonly searchValue: string;
  /** Gids of chats that aren't offered. */
  readonly excludes: readonly string[];
  readonly recPerPage: number;
}

export interface OfferedChats {
  readonly gids: readonly string[];
  readonly isLoading: boolean;
  /** Undefined if all chats are shown. */
  readonly loadMore?: (() => void) | undefined;
}

const WRITABLE = { includeReadonly: false } as const;

function* listChats({ type, searchValue }: ChatsQuestion): Iterable<string> {
  const user = getCurrentUser();
  if (type !== "recents" || searchValue) {
    const groups = searchValue
      ? chatsStore.searchGroupChats(searchValue, { ...WRITABLE, excludeSystemChats: false })
      : chatsStore.getGroupsChats("recentFirst", false, false);
    for (const { gid } of groups) yield gid;
    return;
  }
  for (const gid of getRecentGids()) {
    const chat = chatsStore.peekCacheItem(gid);
    if (chat && user && !chat.isBot && !chat.isReadonly(user)) yield gid;
  }
}

/** Adds chats to the shown ones until the count is reached. */
function fill(shown: readonly string[], question: ChatsQuestion, count: number): readonly string[] {
  const gids = new Set(shown);
  for (const gid of listChats(question)) {
    if (gids.size === count) break;
    if (!question.excludes.includes(gid)) gids.add(gid);
  }
  return [...gids];
}

/**
 * Shows a list page by page.
 *
 * @param fetchMore requests further entries; undefined if there are none
 */
function usePages(
  gids: readonly string[],
  recPerPage: number,
  fetchMore?: () => void,
): Pick<OfferedChats, "gids" | "loadMore"> {
  const [count, setCount] = useState(recPerPage);
  const loadMore = (): void => {
    setCount(count + recPerPage);
    if (count + recPerPage > gids.length) fetchMore?.();
  };
  const isMore = count < gids.length || fetchMore;
  return { gids: gids.slice(0, count), loadMore: isMore ? loadMore : undefined };
}

/**
 * Returns the user's chats. Shown chats keep their positions when the order changes; the next page
 * contains the remaining ones.
 */
export function useOwnChats(question: ChatsQuestion): OfferedChats {
  const { recPerPage } = question;
  const [count, setCount] = useState(recPerPage);
  // Contains one more chat than is shown, to know whether there are more.
  const [gids, setGids] = useState(() => fill([], question, recPerPage + 1));
  const loadMore = (): void => {
    const next = count + recPerPage;
    setCount(next);
    setGids(fill(gids, question, next + 1));
  };
  const isMore = gids.length > count;
  return { gids: gids.slice(0, count), isLoading: false, loadMore: isMore ? loadMore : undefined };
}

function usePeople({ type, searchValue, excludes, recPerPage }: ChatsQuestion) {
  const left = useMemo(() => {
    const ids = excludes.flatMap((gid) => getOne2OneMemberID(gid) ?? []);
    return [...ids, getCurrentUserID() ?? 0];
  }, [excludes]);
  const deptID = typeof type === "number" ? type : 0;
  const about = { cgid: "", deptID, searchValue, recPerPage };
  return useOfferedMembers({ ...about, excludes: left, isGrowing: true });
}

export function useColleagues(question: ChatsQuestion): OfferedChats {
  const { ids, isLoading, loadMore } = usePeople(question);
  const gids = useMemo(() => ids.map((id) => getOne2OneChatGid(id)), [ids]);
  return { gids, isLoading, loadMore };
}

/** Returns chats and colleagues that match the search text. */
export function useFoundChats(question: ChatsQuestion): OfferedChats {
  const { searchValue, excludes, recPerPage } = question;
  const [chats, setChats] = useState<ChatScores | null>(null);
  useEffect(() => {
    let isWanted = true;
    chatsStore.searchChats(searchValue, WRITABLE).then((found) => {
      if (!isWanted) return;
      const offered = found.filter(({ gid }) => !excludes.includes(gid));
      // Copy the scores, because the next search overwrites them in the same records.
      setChats(new Map(offered.map(({ gid, score }) => [gid, score])));
    }, console.warn);
    return () => {
      isWanted = false;
    };
  }, [searchValue, excludes]);
  const { ids, isLoading, loadMore } = usePeople(question);
  const isAnswered = chats !== null && !(isLoading && ids.length === 0);
  const gids = useMemo(
    () => (isAnswered ? rankFound(searchValue, chats, ids, recPerPage) : []),
    [isAnswered, searchValue, chats, ids, recPerPage],
  );
  return { ...usePages(gids, recPerPage, loadMore), isLoading: isLoading || !chats };
}
