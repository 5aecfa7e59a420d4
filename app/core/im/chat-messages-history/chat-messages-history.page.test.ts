import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { executeCommand } from "@/core/commander";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import type { ChatMessagePage, FetchPageOptions } from "@/core/im/chat-messages-store/paging";
import { enter, leave, list } from "@/core/im/testing/account";
import { CodedError, Codes } from "@/utils/coded-error";
import { setDebugLogLevel } from "@/utils/debug";
import { fetchHistory, getFetchingTask } from ".";
import {
  abortSyncHistory,
  offFetchingHistoryEvent,
  onFinishFetchingHistory,
} from "./fetch-history-events";

setDebugLogLevel(0);

/** Number of pages of each chat, or the error that is returned instead of a page. */
let pages: Record<string, number | Error>;
let asked: string[];

const answerPage = async (
  cgid: string,
  { pager }: FetchPageOptions = {},
): Promise<ChatMessagePage> => {
  const total = pages[cgid] ?? 0;
  if (typeof total === "object") throw total;
  const pageID = typeof pager === "object" && pager ? (pager.pageID ?? total) : total;
  asked.push(`${cgid} ${pageID}`);
  const about = { recPerPage: 1, recTotal: total, pageTotal: total };
  const message = { id: pageID, date: pageID * 1e12 };
  return {
    ...{ ids: [], list: pageID ? [message as never] : [], nextPager: null },
    pager: { ...about, pageID },
    prevPager: pageID > 1 ? { ...about, pageID: pageID - 1 } : null,
  };
};

beforeEach(async () => {
  await enter();
  list({ gid: "a", mergedChats: "old" }, { gid: "b" });
  asked = [];
  vi.spyOn(chatMessagesStore, "fetchChatMessagesByPage").mockImplementation(answerPage);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("downloads each chat up to its first message, and the progress approaches the end of the chat's share", async () => {
  pages = { a: 9, old: 1, b: 0 };
  const progress: number[] = [];
  const options = { chats: ["a", "b"], onProgress: (percent: number) => progress.push(percent) };
  const task = await fetchHistory(options);
  expect(asked).toEqual([
    ...[9, 8, 7, 6, 5, 4, 3, 2, 1].map((page) => `a ${page}`),
    "old 1",
    "b 0",
  ]);
  const ofFirst = progress.slice(0, 10).map((percent) => Math.round(3 * percent));
  expect(ofFirst).toEqual([10, 20, 30, 40, 50, 60, 70, 80, 87, 100]);
  expect(task).toMatchObject({ progress: 100, isFetching: false, chats: ["a", "old", "b"] });
  expect(await fetchHistory({ chats: [] })).toBeUndefined();
});

test.each([
  [
    "the history is loaded back to a given date",
    { a: 5 },
    { chats: "a", startDate: 3.5e12 },
    ["a 5", "a 4", "a 3", "old 0"],
  ],
  [
    "a chat whose history the server refuses is skipped",
    { a: new CodedError(Codes.SOCKET_FAIL, "No."), b: 1 },
    { chats: ["a", "b"] },
    ["old 0", "b 1"],
  ],
])("%s", async (_, given, options, expected) => {
  pages = given;
  await executeCommand("fetchChatsHistory", options);
  expect(asked).toEqual(expected);
});

test("a lost connection is reported, and the next download starts again", async () => {
  const finished = vi.fn();
  const id = onFinishFetchingHistory(finished);
  pages = { a: 1, old: new CodedError(Codes.SOCKET_TIMEOUT) };
  const running = fetchHistory("a");
  await expect(fetchHistory("b")).rejects.toThrow("BUSY");
  await expect(running).rejects.toThrow(Codes.SOCKET_TIMEOUT);
  expect(getFetchingTask()).toBeNull();
  await vi.waitFor(() => expect(finished).toHaveBeenCalledOnce());
  offFetchingHistoryEvent(id);
  pages = { a: 1, old: 1 };
  expect(await fetchHistory("a")).toMatchObject({ progress: 100 });
});

test("an error in a callback at the end doesn't stop the other chats", async () => {
  const finished = vi.fn();
  const id = onFinishFetchingHistory(finished);
  const onFinish = () => {
    throw new Error("mine");
  };
  await expect(fetchHistory({ chats: "b", onFinish })).rejects.toThrow("mine");
  await vi.waitFor(() => expect(finished).toHaveBeenCalledOnce());
  offFetchingHistoryEvent(id);
});

test("cancelling stops before the next page", async () => {
  pages = { a: 5 };
  const task = await fetchHistory({ chats: "a", onProgress: () => abortSyncHistory() });
  expect(asked).toEqual(["a 5"]);
  expect(task).toMatchObject({ isFetching: true });
  await fetchHistory("a");
  expect(asked).toHaveLength(7);
});
