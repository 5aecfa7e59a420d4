/**
 * Downloads complete chats, or all messages since a date, so that the search also finds messages
 * that were never shown on this device. Only one download can run at a time.
 */
import { registerCommand } from "@/core/commander";
import type { Chat } from "@/core/im/chat";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import type { PagerInput } from "@/core/im/chat-messages-store/paging";
import { chatsStore } from "@/core/im/chats-store";
import { isRefusal } from "@/core/server/request-failures";
import { createDate, type DateSource } from "@/utils/date-helper";
import {
  EVENT_HISTORY_FINISH,
  EVENT_HISTORY_PROGRESS,
  EVENT_HISTORY_START,
  getAbortSyncSignal,
  getFetchingChannel,
  type HistoryFetchTask,
  resetAbortSyncSignal,
} from "./fetch-history-events";

const PAGE_SIZE = 50;

export interface FetchHistoryOptions {
  /** "contacts", "groups", a gid, or a list of chats or gids. Default: all chats. */
  readonly chats?: string | readonly (Chat | string)[] | null;
  /** Only messages since this time are downloaded. 0 means all. */
  readonly startDate?: DateSource;
  readonly recPerPage?: number;
  readonly onStart?: (task: HistoryFetchTask) => unknown;
  readonly onProgress?: (progress: number, task: HistoryFetchTask) => unknown;
  /** Also called after an abort or a lost connection. */
  readonly onFinish?: (task: HistoryFetchTask) => unknown;
}

declare module "@/core/commander" {
  interface CommandMap {
    fetchChatsHistory: [options?: FetchHistoryOptions | string];
  }
}

let running: HistoryFetchTask | null = null;

export const getFetchingTask = (): HistoryFetchTask | null => running;

function findChats(chats: FetchHistoryOptions["chats"]): readonly (Chat | string)[] {
  if (chats === "contacts") {
    return chatsStore.getPrivateChats({ sortRules: false, excludeLocal: true });
  }
  if (chats === "groups") return chatsStore.getGroupsChats("default");
  if (typeof chats === "string") return [chats];
  return chats ?? chatsStore.getAllChats(false);
}

/**
 * Returns the gids of a chat and of the chats that were merged into it. Also accepts unknown gids.
 */
const withMergedChats = (chat: Chat | string): readonly string[] => {
  const gid = typeof chat === "string" ? chat : chat.gid;
  return [gid, ...(chatsStore.peekCacheItem(gid)?.mergedChats ?? [])];
};

type Report = (percent: number) => void;

/** Downloads a chat page by page, the newest first. */
async function fetchChat(cgid: string, task: HistoryFetchTask, report: Report): Promise<void> {
  const { identify } = chatMessagesStore;
  let pager: PagerInput = task.recPerPage;
  let percent = 0;
  while (pager && !getAbortSyncSignal()) {
    const page = await chatMessagesStore.fetchChatMessagesByPage(cgid, {
      pager,
      skipChatFilter: true,
      failOnError: true,
    });
    if (identify !== chatMessagesStore.identify) throw new Error("Another account has logged in.");
    const isOld = page.list.some((message) => message && message.date < task.startDate);
    chatMessagesStore.forgetUnused(page.ids ?? []);
    percent += Math.min(10, (100 - percent) / 3);
    report(percent);
    pager = isOld ? null : page.prevPager;
  }
}

async function run(task: HistoryFetchTask, onProgress: FetchHistoryOptions["onProgress"]) {
  const { chats } = task;
  const share = 100 / chats.length;
  const reportTotal: Report = (progress) => {
    if (progress === task.progress) return;
    task.progress = progress;
    onProgress?.(progress, task);
    getFetchingChannel().publish(EVENT_HISTORY_PROGRESS, progress, task);
  };
  task.isFetching = true;
  for (const [place, cgid] of chats.entries()) {
    if (getAbortSyncSignal()) return;
    const report: Report = (percent) => reportTotal(share * (place + percent / 100));
    report(0);
    try {
      await fetchChat(cgid, task, report);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      console.warn(`The server has refused the history of "${cgid}".`, error);
    }
    if (getAbortSyncSignal()) return;
    report(100);
  }
  reportTotal(100);
  task.isFetching = false;
}

function readOptions(options: FetchHistoryOptions | DateSource): FetchHistoryOptions {
  if (typeof options === "string") return { chats: options };
  const isDate = typeof options === "number" || options instanceof Date;
  return isDate ? { startDate: options } : (options ?? {});
}

/**
 * Resolves with the task, or with undefined if there are no chats to download. Rejects if the
 * connection is lost. The next download then fetches the missing messages.
 *
 * @param options a text is used as `chats`, a time as `startDate`
 */
export async function fetchHistory(
  options?: FetchHistoryOptions | DateSource,
): Promise<HistoryFetchTask | undefined> {
  if (running) throw new Error("BUSY");
  const { startDate, recPerPage = PAGE_SIZE, ...given } = readOptions(options);
  const chats = findChats(given.chats).flatMap(withMergedChats);
  if (chats.length === 0) return undefined;
  const task: HistoryFetchTask = {
    chats,
    startDate: startDate ? createDate(startDate).getTime() : 0,
    recPerPage,
    progress: 0,
    isFetching: false,
  };
  running = task;
  const channel = getFetchingChannel();
  try {
    given.onStart?.(task);
    channel.publish(EVENT_HISTORY_START, task);
    await run(task, given.onProgress);
  } finally {
    running = null;
    resetAbortSyncSignal();
    // Must come first, because chats don't load missing messages before this event.
    channel.publish(EVENT_HISTORY_FINISH, task);
    given.onFinish?.(task);
  }
  return task;
}

registerCommand("fetchChatsHistory", (_, options) => fetchHistory(options), null, { apiLevel: 1 });
