import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { placeLocalNotification } from "@/core/im/chat-message/local-notifications";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatsStore } from "@/core/im/chats-store";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { getStoreItem } from "@/utils/store";
import { chatMessagesStore } from ".";
import type { ChatMessagePage } from "./paging";

setDebugLogLevel(0);

const BOT = "1&tavobot";
const said = (index: number) => ({
  ...{ id: 1000 + index, index, gid: `m${index}`, cgid: BOT, user: 2, date: 1_700_000_000 },
  ...{ type: "normal", contentType: "plain", content: `text ${index}`, data: "", deleted: false },
});

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  // The server refuses requests with fractional indexes.
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    const indexes = method === "messageGetListByIndexes" ? (params?.at(-1) as number[]) : [];
    if (!indexes.every(Number.isInteger)) throw new Error("refused");
    return indexes.map(said) as never;
  });
  await enter(["tavobot"]);
  list({ gid: BOT, type: "bot", lastMessageInfo: said(4) });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("a notification only counts as received when it is saved, because otherwise the server has to send it again", async () => {
  const { identify } = chatMessagesStore;
  const readIndexes = () =>
    getStoreItem(`DATASTORE::${identify}::ChatMessage::LOCAL_NOTIFICATION`, []);
  push("syncNotifications", [{ id: 71, title: "one" }]);
  expect(readIndexes()).toEqual([]);
  await chatMessagesStore.unsaved.flush();
  expect(readIndexes()).toHaveLength(1);
});

test("messages before a missing notification can be loaded", async () => {
  placeLocalNotification(chatMessagesStore.identify ?? "", 72, 2);
  chatMessagesListStore.getList(BOT);
  await vi.waitFor(() => expect(chatMessagesListStore.getList(BOT).loading).toBe(false));
  const { list: shown, canLoadMore } = chatMessagesListStore.getList(BOT);
  expect(shown.filter(Number.isInteger)).toEqual([1, 2, 3, 4]);
  expect(canLoadMore).toBe(false);
});

test("a notification from the server is placed after earlier notifications of extensions", async () => {
  list({ gid: BOT, type: "bot", lastMessageInfo: said(4), lastReadMessageIndex: 4 });
  const unread = () => getChat(BOT).unreadMessagesCount;
  push("syncNotifications", [{ id: 71, title: "one" }]);
  push("syncNotifications", [{ title: "of an extension" }, { title: "of another one" }]);
  expect(unread()).toBe(3);
  getChat(BOT).muteUnreadMessages();
  push("syncNotifications", [{ id: 71, title: "one" }]);
  expect(unread()).toBe(0);
  push("syncNotifications", [{ id: 72, title: "two" }]);
  expect(unread()).toBe(1);
  expect(getChat(BOT).lastMessageInfo?.id).toBe(72);
  const ids = chatMessagesStore.getMessages(getChat(BOT).latestMessageIndexes, BOT, "index");
  expect(ids.map((message) => message?.data.title)).toEqual([
    ...[undefined, "one", "of an extension", "of another one", "two"],
  ]);
});

test("a notification of an extension moves its chat to the top until another chat gets a message", async () => {
  const inGroup = (index: number) => ({ ...said(index), cgid: "g" });
  list({ gid: BOT, type: "bot" }, { gid: "g", lastMessageInfo: inGroup(5) });
  const order = () => chatsStore.getRecentChats({ maxRecentTime: 0 }).map(({ gid }) => gid);
  push("syncNotifications", [{ title: "of an extension" }]);
  expect(order()[0]).toBe(BOT);
  getChat(BOT).muteUnreadMessages();
  push("messageSend", [inGroup(6)]);
  expect(order()).toEqual(["g", BOT]);
});

test("notifications before the first message can be loaded", async () => {
  await leave();
  await enter(["tavobot"]);
  list({ gid: BOT, type: "bot" });
  const sent = Array.from({ length: 30 }, (_, place) => ({ id: 71 + place, title: "one" }));
  push("syncNotifications", sent);
  push("messageSend", [said(1), said(2)]);
  await chatMessagesStore.unsaved.flush();
  chatMessagesListStore.shrinkList(BOT, 2);
  const getList = () => chatMessagesListStore.getList(BOT);
  expect(getList()).toMatchObject({ list: [1, 2], canLoadMore: true });
  await chatMessagesListStore.loadMoreList(BOT);
  expect(getList()).toMatchObject({ canLoadMore: true });
  await chatMessagesListStore.loadMoreList(BOT);
  expect(getList()).toMatchObject({ canLoadMore: false });
  expect(getList().list).toHaveLength(32);
  expect(await chatMessagesListStore.loadMoreList(BOT)).toBe(false);
});

test("unread notifications are counted before the chat shows them, as after a start", async () => {
  list({ gid: BOT, type: "bot", lastMessageInfo: said(4), lastReadMessageIndex: 1 });
  for (const id of [71, 72, 73]) push("syncNotifications", [{ id, title: "one" }]);
  getChat(BOT).shrinkMessageIndexList(1);
  let badge = 0;
  const subscription = subscribeUnreadMessagesChange((total) => {
    badge = total;
  });
  await vi.waitFor(() => expect(badge).toBe(6));
  expect(getChat(BOT).unreadMessageIndexes.size).toBe(6);
  chatsStore.muteChatUnreadMessages(BOT);
  await vi.waitFor(() => expect(badge).toBe(0));
  subscription.unsubscribe();
});

test("pages of the bot chat's history also contain the notifications", async () => {
  push("syncNotifications", [{ id: 71, title: "one" }, { title: "of an extension" }]);
  const describe = ({ list: messages }: ChatMessagePage) =>
    messages.map((message) => message?.data.title ?? message?.index);
  const newest = await chatMessagesStore.fetchChatMessagesByPage(BOT, { pager: 3 });
  expect(describe(newest)).toEqual(["of an extension", "one", 4]);
  expect(newest.pager).toMatchObject({ pageID: 2, pageTotal: 2, recTotal: 6 });
  const pager = newest.prevPager;
  const older = await chatMessagesStore.fetchChatMessagesByPage(BOT, { pager });
  expect([describe(older), older.prevPager]).toEqual([[3, 2, 1], null]);
  expect(await chatMessagesStore.findPlace(BOT, 71)).toBe(5);
});
