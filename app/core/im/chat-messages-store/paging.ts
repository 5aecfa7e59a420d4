/** Loads the history of a chat page by page, beginning with the newest or the oldest one. */

import { NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { socket } from "@/core/server/app-socket";
import type { MethodParams } from "@/core/server/server-methods";
import type { ChatMessagesStore } from ".";
import { logFailure } from "./log-failure";
import { listBotIndexes, listPlaces } from "./places";
import { queryMessagesCountFromDatabase, queryRawMessagesFromDatabase } from "./rows";

const DEFAULT_PAGE_SIZE = 20;

export interface ChatMessagesPager {
  readonly recPerPage: number;
  /** 1 is the oldest page. */
  readonly pageID: number;
  readonly recTotal: number;
  readonly pageTotal: number;
  /** Lowest and highest place on the page. Only for chats on the server. */
  readonly range?: readonly [lowest: number, highest: number];
  /** Number of rows before the page, in the requested direction. Only for notifications. */
  readonly offset?: number;
}

/** A number is used as the page size. */
export type PagerInput = Partial<ChatMessagesPager> | number | null | undefined;

export interface ChatMessagePage {
  /** In the bot chat, 0 for messages that don't exist. */
  readonly ids?: readonly number[];
  /** In the order of `ids`. Undefined for messages that don't exist. */
  readonly list: readonly (ChatMessage | undefined)[];
  /** Lowest and highest place. */
  readonly range?: readonly [lowest: number, highest: number];
  readonly pager: ChatMessagesPager;
  /** The next older page, which must be requested with `reverse`. */
  readonly prevPager: ChatMessagesPager | null;
  /** The next newer page, which must be requested without `reverse`. */
  readonly nextPager: ChatMessagesPager | null;
}

export interface FetchPageOptions {
  readonly pager?: PagerInput;
  /** Begins with the newest message. Default: true. */
  readonly reverse?: boolean;
  readonly skipChatFilter?: boolean;
  /** Reject if the request fails, instead of returning an empty page. */
  readonly failOnError?: boolean;
}

export interface ChatMessageInfo {
  /** Id of the newest message. */
  readonly lastMessage: number;
  readonly messageCount: number;
}

export interface SyncMessagesOptions {
  readonly reverse?: boolean;
  readonly limit?: number;
  /** Only return the ids. */
  readonly returnID?: boolean;
  readonly failOnError?: boolean;
}

const countOf = (value: unknown): number => Math.max(0, Number(value) || 0);

/** Returns null if the request fails. */
export async function fetchChatMessageInfoFromRemote(
  cgid: string,
  failOnError = false,
): Promise<ChatMessageInfo | null> {
  if (cgid === NOTIFICATION_CHAT_GID) return null;
  const chat = chatsStore.peekCacheItem(cgid);
  if (chat && (chat.isLocal || chat.isRobot)) return { lastMessage: 0, messageCount: 0 };
  const params: MethodParams<"chatGetMessageInfo"> = [cgid];
  try {
    const info = await socket.sendAndListen({ method: "chatGetMessageInfo", params });
    if (typeof info !== "object" || info === null) return null;
    const { lastMessage, messageCount } = info as Partial<ChatMessageInfo>;
    return { lastMessage: countOf(lastMessage), messageCount: countOf(messageCount) };
  } catch (error) {
    if (failOnError) throw error;
    logFailure("fetch chat message info Error", error, params);
    return null;
  }
}

/** Fetches consecutive messages, or only their ids, beginning with the given id. */
export async function syncMessagesFromRemote(
  cgid: string,
  fromID: number,
  { reverse = false, limit = 50, returnID = false, failOnError = false }: SyncMessagesOptions = {},
): Promise<readonly unknown[]> {
  const params: MethodParams<"messageSync"> = [cgid, fromID, reverse, limit, returnID];
  try {
    const list = await socket.sendAndListen({ method: "messageSync", params });
    return Array.isArray(list) ? list : [];
  } catch (error) {
    if (failOnError) throw error;
    logFailure("sync messages Error", error, params);
    return [];
  }
}

function completePager(pager: Partial<ChatMessagesPager>, reverse: boolean): ChatMessagesPager {
  const recPerPage = Math.max(1, Math.floor(pager.recPerPage ?? DEFAULT_PAGE_SIZE));
  const recTotal = countOf(pager.recTotal);
  const pageTotal = pager.pageTotal || Math.ceil(recTotal / recPerPage);
  const wanted = pager.pageID ?? (reverse ? pageTotal : 1);
  const pageID = Math.max(1, Math.min(wanted, pageTotal));
  return { ...pager, recPerPage, recTotal, pageTotal, pageID };
}

const sizeOf = (pager: PagerInput): number =>
  typeof pager === "number" ? pager : DEFAULT_PAGE_SIZE;

async function createPager(
  cgid: string,
  pager: PagerInput,
  failOnError: boolean,
  botIndexes: readonly number[] | undefined,
): Promise<Partial<ChatMessagesPager>> {
  if (typeof pager === "object" && pager !== null) return pager;
  if (botIndexes) {
    const { length } = botIndexes;
    return { recPerPage: sizeOf(pager), recTotal: length, range: [0, length] };
  }
  const info = await fetchChatMessageInfoFromRemote(cgid, failOnError);
  const { messageCount: recTotal = 0, lastMessage = 0 } = info ?? {};
  return { recPerPage: sizeOf(pager), recTotal, range: [0, lastMessage] };
}

/**
 * Returns the pagers of the previous and the next page. After an empty page, there are no further
 * ones in the same direction.
 */
export function findNeighbours(
  pager: ChatMessagesPager,
  range: readonly [lowest: number, highest: number] | undefined,
  reverse: boolean,
): Pick<ChatMessagePage, "prevPager" | "nextPager"> {
  const { pageID, pageTotal, range: [from, to] = [0, Number.MAX_SAFE_INTEGER] } = pager;
  const [lowest, highest] = range ?? (reverse ? [0, to] : [from, Number.MAX_SAFE_INTEGER]);
  const hasOlder = pageID > 1 && (range !== undefined || !reverse);
  const hasNewer = pageID < pageTotal && (range !== undefined || reverse);
  return {
    prevPager: hasOlder ? { ...pager, pageID: pageID - 1, range: [0, lowest - 1] } : null,
    nextPager: hasNewer
      ? { ...pager, pageID: pageID + 1, range: [highest + 1, Number.MAX_SAFE_INTEGER] }
      : null,
  };
}

export async function fetchMessagesByPage(
  store: ChatMessagesStore,
  cgid: string,
  {
    pager: given,
    reverse = true,
    skipChatFilter = false,
    failOnError = false,
  }: FetchPageOptions = {},
): Promise<ChatMessagePage> {
  if (cgid === NOTIFICATION_CHAT_GID) return loadNotificationsByPage(store, given, reverse);
  const indexes = listBotIndexes(cgid, store.identify);
  const pager = completePager(await createPager(cgid, given, failOnError, indexes), reverse);
  if (pager.recTotal === 0) return { list: [], pager, prevPager: null, nextPager: null };
  const [from, to] = pager.range ?? [0, Number.MAX_SAFE_INTEGER];
  const begin = reverse ? to : from;
  const run = { reverse, limit: pager.recPerPage };
  const options = { skipChatFilter, failOnError };
  const places = indexes
    ? listPlaces(indexes.length, begin, run)
    : (await syncMessagesFromRemote(cgid, begin, { ...run, returnID: true, failOnError }))
        .map(Number)
        .filter(Number.isSafeInteger);
  const keys = indexes ? places.map((place) => indexes[place - 1] ?? 0) : places;
  const list = await store.asyncGetMessages(cgid, keys, indexes ? "index" : "id", options);
  const range =
    places.length > 0 ? ([Math.min(...places), Math.max(...places)] as const) : undefined;
  return {
    ids: indexes ? list.map((message) => message?.id ?? 0) : places,
    list,
    pager: { ...pager, ...(range && { range }) },
    ...(range && { range }),
    ...findNeighbours(pager, range, reverse),
  };
}

/** The server has no pages of notifications, so they are read from the database. */
export async function loadNotificationsByPage(
  store: ChatMessagesStore,
  given?: PagerInput,
  reverse = true,
): Promise<ChatMessagePage> {
  const isPager = typeof given === "object" && given !== null;
  const pager = completePager(
    isPager
      ? given
      : {
          recPerPage: sizeOf(given),
          recTotal: await queryMessagesCountFromDatabase(NOTIFICATION_CHAT_GID),
        },
    reverse,
  );
  const { recPerPage: limit, recTotal, pageID, pageTotal, offset = 0 } = pager;
  const options = { reverse, offset, limit };
  const rows = await queryRawMessagesFromDatabase(NOTIFICATION_CHAT_GID, null, options);
  const list = store.store(rows, { putToDatabase: false }) ?? [];
  // Older pages are counted from the newest row, newer ones from the oldest.
  const behind = offset + rows.length;
  const before = recTotal - offset;
  const beside = (step: number, place: number): ChatMessagesPager => ({
    ...pager,
    pageID: pageID + step,
    offset: Math.max(0, place),
  });
  return {
    ids: list.map(({ id }) => id),
    list,
    pager: { ...pager, offset },
    prevPager: pageID > 1 ? beside(-1, reverse ? behind : before) : null,
    nextPager: pageID < pageTotal ? beside(1, reverse ? before : behind) : null,
  };
}
