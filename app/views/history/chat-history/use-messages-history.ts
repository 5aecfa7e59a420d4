import { useCallback, useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { compareInChat } from "@/core/im/chat-message/sort";
import type { ChatMessagePage, ChatMessagesPager } from "@/core/im/chat-messages-store/paging";
import useReconnect from "@/views/common/use-reconnect";
import { takeNewestPage } from "./newest-page";
import { findPage, newestPageOf, type PageRequest } from "./pages";

interface LoadedPage {
  readonly request: PageRequest;
  readonly page: ChatMessagePage;
  /** Sorted from oldest to newest. Missing messages are left out. */
  readonly messages: readonly ChatMessage[];
}

interface Answer {
  readonly request: PageRequest;
  readonly hasFailed: boolean;
  /** The last page that was loaded successfully. */
  readonly loaded?: LoadedPage | undefined;
}

export interface MessagesHistory {
  readonly messages: readonly ChatMessage[];
  /** Undefined until the first page is loaded. */
  readonly pager: ChatMessagesPager | undefined;
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
  /** Whether the user came from a newer page, so that reading starts at the end. */
  readonly isNewestFirst: boolean;
  /** Returns whether the page is being loaded. */
  readonly goToPage: (page: number) => boolean;
  readonly reload: () => void;
}

async function loadPage(request: PageRequest): Promise<LoadedPage> {
  const { cgid, pager, reverse } = request;
  const options = { pager, reverse, skipChatFilter: true, failOnError: true };
  const page = await chathistoryAPI.chatMessagesStore.fetchChatMessagesByPage(cgid, options);
  return describePage(request, page);
}

function describePage(request: PageRequest, page: ChatMessagePage): LoadedPage {
  const messages = page.list.filter((message) => message !== undefined);
  return { request, page, messages: messages.sort(compareInChat) };
}

/**
 * Adds messages that have arrived since the newest page was loaded. The others stay, so that
 * nothing moves while somebody reads.
 */
async function addNewer(loaded: LoadedPage): Promise<LoadedPage> {
  const { request, page, messages } = loaded;
  const highest = page.range?.[1];
  if (highest === undefined) return loadPage(newestPageOf(request.cgid));
  const range = [highest + 1, Number.MAX_SAFE_INTEGER] as const;
  const newer = await loadPage({ ...request, pager: { ...page.pager, range }, reverse: false });
  if (!newer.page.range) return loaded;
  return {
    request,
    page: { ...page, range: [page.range?.[0] ?? highest, newer.page.range[1]] },
    messages: [...messages, ...newer.messages],
  };
}

/** Uses the first page if the main window has already loaded it. */
function findFirstAnswer(request: PageRequest): Answer | null {
  const page = takeNewestPage(request.cgid);
  return page ? { request, hasFailed: false, loaded: describePage(request, page) } : null;
}

const NO_MESSAGES: readonly ChatMessage[] = [];

/**
 * Returns the history of a chat page by page, starting with the newest one.
 *
 * @param newest place of the chat's newest message, which the newest page then also shows
 */
export default function useMessagesHistory(cgid: string, newest = 0): MessagesHistory {
  const [asked, setRequest] = useState(() => newestPageOf(cgid));
  const [given, setAnswer] = useState<Answer | null>(() => findFirstAnswer(asked));
  const request = asked.cgid === cgid ? asked : newestPageOf(cgid);
  if (request !== asked) setRequest(request);
  const answer = given?.request.cgid === cgid ? given : null;
  const loaded = answer?.loaded;
  const isAnswered = answer?.request === request;
  useEffect(() => {
    if (isAnswered) return undefined;
    let isWanted = true;
    loadPage(request).then(
      (page) => {
        if (isWanted) setAnswer({ request, hasFailed: false, loaded: page });
      },
      (error: unknown) => {
        console.warn("A page of the history can't be loaded.", error);
        if (!isWanted) return;
        setAnswer((last) => ({
          request,
          hasFailed: true,
          loaded: last?.request.cgid === request.cgid ? last.loaded : undefined,
        }));
      },
    );
    return () => {
      isWanted = false;
    };
  }, [request, isAnswered]);
  const isLoading = !isAnswered;
  const hasFailed = isAnswered && answer.hasFailed;
  const isAtEnd = isAnswered && !hasFailed && !loaded?.page.nextPager;
  const lastShown = loaded?.page.range?.[1] ?? loaded?.messages.at(-1)?.id ?? 0;
  const hasNewer = isAtEnd && newest > lastShown;
  useEffect(() => {
    if (!loaded || !hasNewer) return undefined;
    let isWanted = true;
    addNewer(loaded).then(
      (page) => {
        if (!isWanted || page.messages.at(-1)?.id === loaded.messages.at(-1)?.id) return;
        setAnswer({ request, hasFailed: false, loaded: page });
      },
      (error: unknown) => console.warn("New messages can't be added to the history.", error),
    );
    return () => {
      isWanted = false;
    };
  }, [loaded, hasNewer, newest, request]);
  const reload = useCallback(() => setRequest((last) => ({ ...last })), []);
  useReconnect(hasFailed, reload);

  const pager = loaded && {
    ...loaded.page.pager,
    ...(hasFailed && { pageID: request.pager?.pageID ?? loaded.page.pager.pageTotal }),
  };
  const goToPage = (page: number): boolean => {
    if (isLoading || !loaded || page === pager?.pageID) return false;
    // After an error, the previous page can be opened again.
    const next =
      page === loaded.page.pager.pageID ? loaded.request : findPage(cgid, loaded.page, page);
    if (next) setRequest({ ...next });
    return next !== undefined;
  };
  return {
    messages: loaded?.messages ?? NO_MESSAGES,
    pager,
    isLoading,
    hasFailed,
    isNewestFirst: loaded?.request.reverse ?? true,
    goToPage,
    reload,
  };
}
