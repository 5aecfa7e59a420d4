import { useCallback, useEffect, useMemo, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatSearchResult, MessageSearchOptions } from "@/core/im/chat-messages-search";
import { AbortHandler } from "@/utils/abort-handler";
import { getTimeBeforeDesc } from "@/utils/date-helper";

export interface MessagesSearchOptions
  extends Pick<MessageSearchOptions, "returnType" | "minDate" | "limit" | "maxListed"> {
  /** Name of a time range, instead of a date. */
  readonly dateRange?: string;
}

interface SearchState {
  readonly searching: boolean;
  /** In percent. */
  readonly searchProgress: number;
  /** Results of the chats that have been searched so far. */
  readonly searchResult: readonly ChatSearchResult[];
  readonly searchingChats: readonly string[];
  readonly hasFailed: boolean;
}

export interface MessagesSearch extends SearchState {
  readonly searchAgain: () => void;
}

const DONE: SearchState = {
  searching: false,
  searchProgress: 100,
  searchResult: [],
  searchingChats: [],
  hasFailed: false,
};
const BEGUN: SearchState = { ...DONE, searching: true, searchProgress: 0 };

/**
 * Interval in milliseconds for reporting results. With thousands of chats, rendering each result
 * separately would take longer than the search.
 */
const BETWEEN_REPORTS = 100;

interface SearchRequest extends MessagesSearchOptions {
  readonly text: string;
  readonly chats: string;
}

/** Starts a search. Returns a function that stops it. */
function search(
  { text, chats, dateRange, minDate, ...options }: SearchRequest,
  report: (state: SearchState) => void,
): () => void {
  const abortHandler = new AbortHandler();
  const found: ChatSearchResult[] = [];
  const waiting = new Set<string>();
  let reported = Number.NEGATIVE_INFINITY;
  const reportProgress = (total: number): void => {
    const now = performance.now();
    if (abortHandler.isAborted || now - reported < BETWEEN_REPORTS) return;
    reported = now;
    report({
      ...BEGUN,
      searchProgress: total > 0 ? (100 * (total - waiting.size)) / total : 0,
      searchResult: [...found],
      searchingChats: [...waiting],
    });
  };
  const finish = (state: Partial<SearchState>): void => {
    if (!abortHandler.isAborted) report({ ...DONE, ...state });
  };
  chathistoryAPI
    .searchChatsMessagesInDatabase(text, chats, {
      ...options,
      minDate: dateRange ? getTimeBeforeDesc(dateRange) : (minDate ?? 0),
      abortHandler,
      beforeSearch: (gids) => {
        for (const gid of gids) waiting.add(gid);
      },
      afterSearchChat: (gid, result, place, gids) => {
        // The last result is reported together with the final state.
        if (place === gids.length - 1) return;
        waiting.delete(gid);
        found.push(result);
        reportProgress(gids.length);
      },
    })
    .then(
      (results) => finish({ searchResult: results.filter((result) => result !== null) }),
      (error: unknown) => {
        console.error("The messages can't be searched.", error);
        finish({ hasFailed: true });
      },
    );
  return () => abortHandler.abort();
}

/**
 * Searches the messages on this device. Starts again when the parameters change.
 *
 * @param chats a gid, "contacts", "groups", or an empty text for all chats
 */
export default function useMessagesSearch(
  text: string,
  chats: string,
  {
    returnType = "message",
    dateRange = "",
    minDate = 0,
    limit = 0,
    maxListed = Number.POSITIVE_INFINITY,
  }: MessagesSearchOptions = {},
): MessagesSearch {
  const [attempt, setAttempt] = useState(0);
  const request = useMemo<SearchRequest>(
    () => ({ text, chats, returnType, dateRange, minDate, limit, maxListed }),
    [text, chats, returnType, dateRange, minDate, limit, maxListed],
  );
  const [last, setLast] = useState<{ request: SearchRequest; state: SearchState } | null>(null);
  useEffect(() => {
    if (!request.text) return undefined;
    return search(request, (state) =>
      setLast((shown) => {
        // If the search is repeated, keep the results until it has finished.
        const isRepeated = shown?.request === request && !shown.state.searching;
        return isRepeated && state.searching ? shown : { request, state };
      }),
    );
  }, [request, attempt]);
  useEffect(() => {
    const { offFetchingHistoryEvent, onFinishFetchingHistory } = chathistoryAPI.history;
    // The download may have added matching messages.
    const id = onFinishFetchingHistory(() => setAttempt((count) => count + 1));
    return () => offFetchingHistoryEvent(id);
  }, []);
  const searchAgain = useCallback(() => {
    setLast(null);
    setAttempt((count) => count + 1);
  }, []);
  const current = last?.request === request ? last.state : BEGUN;
  const state = text ? current : DONE;
  return useMemo(() => ({ ...state, searchAgain }), [state, searchAgain]);
}
