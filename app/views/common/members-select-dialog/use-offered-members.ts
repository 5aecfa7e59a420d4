import { useEffect, useEffectEvent, useState } from "react";
import { chatsStore, fetchChatMembersFromRemote } from "@/core/im/chats-store";
import { fetchMembersListOfDept } from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import useReconnect from "@/views/common/use-reconnect";

/** Query for the members of a group or department, optionally with a search text. */
export interface MembersQuestion {
  readonly cgid: string;
  readonly deptID: number;
  readonly searchValue: string;
  readonly excludes: readonly number[];
  readonly recPerPage: number;
  /**
   * Append further pages of search results instead of replacing the first one. Other lists are
   * always appended.
   */
  readonly isGrowing?: boolean;
  /** Use the cached members of the group if there are any. */
  readonly isKnownEnough?: boolean;
}

interface Page {
  readonly ids: readonly number[];
  readonly total: number;
}

export interface OfferedMembers extends Page {
  readonly isLoading: boolean;
  /** Undefined if all members are loaded. */
  readonly loadMore: (() => void) | undefined;
}

interface Answer extends Page {
  /** Key of the query. */
  readonly key: string;
  readonly page: number;
  readonly isLoading: boolean;
}

/** Constant, because a new list would notify the caller at each render. */
const NOBODY: readonly number[] = [];

const readTotal = (pager: unknown): number => Number(Reflect.get(Object(pager), "recTotal")) || 0;

export async function fetchMembersPage(
  question: MembersQuestion,
  pageID: number,
  recTotal: number,
): Promise<Page> {
  const { cgid, deptID, searchValue, excludes, recPerPage, isKnownEnough } = question;
  const pager = { pageID, recPerPage, recTotal };
  if (searchValue) {
    const where = { dept: deptID, ...(cgid && { chat: cgid }) };
    const options = { ...where, exclude: excludes, pager };
    const found = await membersStore.searchFromRemote(searchValue, options);
    return { ids: found.list.map(({ id }) => id), total: readTotal(found.pager) };
  }
  if (cgid) {
    const left = new Set(excludes);
    const offer = (members: Iterable<number>) => [...members].filter((id) => !left.has(id));
    if (isKnownEnough) {
      const ids = offer((await chatsStore.tryFetchChatMembers(cgid)) ?? []);
      return { ids, total: ids.length };
    }
    const members = await fetchChatMembersFromRemote(cgid);
    return { ids: offer(members), total: members.length };
  }
  const { data, pager: answered } = await fetchMembersListOfDept(deptID, pager, excludes);
  return { ids: data, total: readTotal(answered) };
}

/** Loads members page by page. Results of earlier queries are ignored. */
export default function useOfferedMembers(question: MembersQuestion): OfferedMembers {
  const key = JSON.stringify(question);
  const nothing: Answer = { key, ids: NOBODY, total: 0, page: 1, isLoading: true };
  const [answer, setAnswer] = useState(nothing);
  const shown = answer.key === key ? answer : nothing;
  const { page, isLoading } = shown;
  const fetch = useEffectEvent(() => fetchMembersPage(question, page, page > 1 ? shown.total : 0));
  useEffect(() => {
    if (!isLoading) return undefined;
    let isWanted = true;
    const take = (change: (last: Answer) => Partial<Answer>): void => {
      if (!isWanted) return;
      setAnswer((last) => {
        const before = last.key === key ? last : { key, ids: [], total: 0, page };
        return { ...before, isLoading: false, ...change({ ...before, isLoading }) };
      });
    };
    fetch().then(
      ({ ids, total }) => take((last) => ({ ids: [...new Set([...last.ids, ...ids])], total })),
      (error: unknown) => {
        console.warn("Search members from server error", error);
        // Keep the shown members, and allow loading the same page again.
        take(() => ({ page: Math.max(1, page - 1) }));
      },
    );
    return () => {
      isWanted = false;
    };
  }, [key, page, isLoading]);
  useReconnect(!isLoading && shown.ids.length === 0, () => setAnswer(nothing));
  const { cgid, searchValue, recPerPage, isGrowing = !searchValue } = question;
  const pages = cgid && !searchValue ? 1 : Math.ceil(shown.total / recPerPage);
  const loadMore = (): void => {
    setAnswer({ ...shown, page: page + 1, isLoading: true, ...(!isGrowing && { ids: [] }) });
  };
  return { ...shown, loadMore: !isLoading && page < pages ? loadMore : undefined };
}
