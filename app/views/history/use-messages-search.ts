import { useCallback, useEffect, useMemo, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatSearchResult, MessageSearchOptions } from "@/core/im/chat-messages-search";
import { AbortHandler } from "@/utils/abort-handler";
import { getTimeBeforeDesc } from "@/utils/date-helper";

export interface MessagesSearchOptions
  extends Pick<MessageSearchOptions, "returnType" | "minDate" | "limit" | "maxListed"> {
  /** The name of a period before now, instead of a date. */
  readonly dateRange?: string;
}

interface SearchState {
  readonly searching: boolean;
  /** In percent. */
  readonly searchProgress: number;
  /** By chat, as far as they have been searched. */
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

/** With thousands of chats, drawing each result by itself would take longer than the search. */
const BETWEEN_REPORTS = 100;

interface SearchRequest extends MessagesSearchOptions {
  readonly text: string;
  readonly chats: string;
}

/** Searches until the answer is called. */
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
        // The last one comes with the whole answer.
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
 * Searches the messages on this device, and again whenever something else is asked for.
 *
 * @param chats a gid, "contacts", "groups", or nothing for all chats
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
    [text, chats, returnType, dateRange, minDate, limit, maxListed, attempt],
  );
  const [last, setLast] = useState<{ request: SearchRequest; state: SearchState } | null>(null);
  useEffect(
    () => (request.text ? search(request, (state) => setLast({ request, state })) : undefined),
    [request],
  );
  const searchAgain = useCallback(() => setAttempt((count) => count + 1), []);
  const current = last?.request === request ? last.state : BEGUN;
  return { ...(text ? current : DONE), searchAgain };
}
