/** What there is to choose from, a page at a time. People stand for the chat that one has with them. */
import { useEffect, useMemo, useState } from "react";
import type { Chat } from "@/core/im/chat";
import { getOne2OneChatGid, getOne2OneMemberID } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUserID } from "@/core/profile";
import type { ChatsFilter } from "@/views/chats/chats-menu";
import useOfferedMembers from "@/views/common/members-select-dialog/use-offered-members";
import { type FoundChat, rankFound } from "./rank-found";

export interface ChatsQuestion {
  readonly type: ChatsFilter;
  readonly searchValue: string;
  /** Gids. */
  readonly excludes: readonly string[];
  readonly recPerPage: number;
}

export interface OfferedChats {
  readonly gids: readonly string[];
  readonly isLoading: boolean;
  /** Absent when all are shown. */
  readonly loadMore?: (() => void) | undefined;
}

const WRITABLE = { includeReadonly: false } as const;

function listChats(type: ChatsFilter, text: string): readonly Chat[] {
  if (text) return chatsStore.searchGroupChats(text, { ...WRITABLE, excludeSystemChats: false });
  if (type === "groups") return chatsStore.getGroupsChats("recentFirst", false, false);
  return chatsStore.getRecentChats({ ...WRITABLE, excludeBotChats: true, maxRecentTime: 0 });
}

/**
 * Shows a list a page at a time.
 *
 * @param fetchMore asks for what follows the list; absent when nothing does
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

/** The list stays as it was at first: what comes meanwhile would move chats from page to page. */
export function useOwnChats({
  type,
  searchValue,
  excludes,
  recPerPage,
}: ChatsQuestion): OfferedChats {
  const gids = useMemo(() => {
    const all = listChats(type, searchValue).map(({ gid }) => gid);
    return all.filter((gid) => !excludes.includes(gid));
  }, [type, searchValue, excludes]);
  return { ...usePages(gids, recPerPage), isLoading: false };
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

/** Chats that a text names, with all colleagues whom it names. */
export function useFoundChats(question: ChatsQuestion): OfferedChats {
  const { searchValue, excludes, recPerPage } = question;
  const [chats, setChats] = useState<readonly FoundChat[] | null>(null);
  useEffect(() => {
    let isWanted = true;
    chatsStore.searchChats(searchValue, WRITABLE).then((found) => {
      // The next search scores the same records.
      if (isWanted) setChats(found.map(({ gid, score }) => ({ gid, score })));
    }, console.warn);
    return () => {
      isWanted = false;
    };
  }, [searchValue]);
  const { ids, isLoading, loadMore } = usePeople(question);
  const isAnswered = chats !== null && !(isLoading && ids.length === 0);
  const gids = useMemo(() => {
    if (!isAnswered) return [];
    const found = rankFound(searchValue, chats, ids, recPerPage);
    return found.filter((gid) => !excludes.includes(gid));
  }, [isAnswered, searchValue, chats, ids, recPerPage, excludes]);
  return { ...usePages(gids, recPerPage, loadMore), isLoading: isLoading || !chats };
}
