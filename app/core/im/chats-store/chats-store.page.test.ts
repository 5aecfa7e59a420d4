import "@/platform/testing/bridge";
import { Dexie } from "dexie";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { db, initUserDatabase } from "@/core/db";
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { sendTextMessage } from "@/core/im/im-server";
import { imServerHandlers } from "@/core/im/im-server-handlers";
import { unsentWords } from "@/core/im/unsent-words";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { createUser, getCurrentUser, setCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { startStores } from "@/core/runtime/services";
import { socket } from "@/core/server/app-socket";
import type { ServerMethod } from "@/core/server/server-methods";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { chatsStore } from ".";

setDebugLogLevel(0);
startStores();
const ME = 1;
let account = 0;

async function enter(name = `me${account++}`, features = {}): Promise<void> {
  const user = createUser({ server: "https://a.b", account: name });
  setCurrentUser(user);
  user.id = ME;
  user.setVersionSupport({ chatSetLastReadMessage: true, ...features });
  user.beginLogin();
  user.endLogin(true);
  await initUserDatabase(user.keepIdentify());
}

/** Handles a message as if the server had sent it. */
function push(method: ServerMethod, data: unknown): unknown {
  const message = SocketMessage.receive({ method, data });
  const handler = imServerHandlers[method];
  if (!message || typeof handler !== "function") throw new Error(method);
  return handler(message, socket);
}

const listed = (fields: RawValues = {}): RawValues => ({
  ...{ gid: "g", id: 7, type: "group", name: "Group", members: [1, 2], editedDate: 1_700_000_000 },
  ...{ lastReadMessageIndex: 5, lastMessageInfo: said(5), star: false },
  ...fields,
});

const said = (index: number, fields: RawValues = {}): RawValues => ({
  ...{ id: 1000 + index, index, gid: `m${index}`, cgid: "g", user: 2, date: 1_700_000_000 },
  ...{ type: "normal", contentType: "plain", content: `text ${index}`, data: "" },
  ...fields,
});

let asked: SocketMessage[];
/** Returns the reply to a request. Default: no data. */
let answer: (message: SocketMessage) => unknown;

beforeEach(async () => {
  asked = [];
  answer = () => undefined;
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "send").mockImplementation(async (value) => SocketMessage.create(value));
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const message = SocketMessage.create(value);
    asked.push(message);
    return answer(message) as never;
  });
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  const { identify } = db.database ?? {};
  db.database?.destroy();
  if (identify) await Dexie.delete(identify);
});

const held = () => chatsStore.peekCacheItem("g");

test.each<[string, RawValues, RawValues, RawValues]>([
  ["a value of false from the server is applied", { star: true }, { star: false }, { star: false }],
  ["a value that the server omits is kept", { star: true }, { star: undefined }, { star: true }],
  [
    "the last read message never moves back",
    { lastReadMessageIndex: 5 },
    { lastReadMessageIndex: 3 },
    { lastReadMessageIndex: 5 },
  ],
  [
    "the stored member list is used if the server sends an empty one",
    {},
    { members: [] },
    { members: new Set([1, 2]) },
  ],
  [
    "the stored member list isn't used if the group has changed since",
    {},
    { members: undefined, editedDate: 1_700_000_001 },
    { members: new Set() },
  ],
  [
    "the newer last message is kept",
    { lastMessageInfo: said(9) },
    { lastMessageInfo: said(8) },
    { lastMessageIndex: 9 },
  ],
])("a chat after a restart: %s", async (_, before, now, expected) => {
  push("chatGetList", [listed(before)]);
  await chatsStore.unsaved.flush();
  const name = getCurrentUser()?.account;
  await enter("somebody else");
  expect(held()).toBeUndefined();
  await enter(name);
  push("chatGetList", [listed(now)]);
  expect(held()).toMatchObject(expected);
});

test("the chat list keeps data that only exists locally, and removes missing chats", () => {
  push("chatGetList", [listed(), listed({ gid: "left", id: 8 })]);
  const unsent = chatsStore.getChat("1&3");
  chatsStore.getChat("1&4");
  chatsStore.getChat("1&5");
  const view = chatsStore.subscribe("1&5", () => {});
  chatMessagesStore.store({ cgid: "1&3", user: ME, content: "to a new colleague" });
  const text = { type: "paragraph", content: [{ type: "text", text: "half a sen" }] };
  unsentWords.drafts.attach("g", { read: () => [text], prepend: () => {} });
  unsentWords.drafts.updateSummary("g");
  Object.assign(held() ?? {}, { fileSavedNoticeCount: 2 });
  push("messageSend", [said(6, { data: { reminders: [3] } })]);
  push("chatGetList", [listed({ lastMessageInfo: said(8) })]);
  expect(held()).toMatchObject({ draft: "half a sen", fileSavedNoticeCount: 2 });
  expect(held()?.unreadMessagesCount).toBe(2);
  expect(held()?.latestMessageIndexes.at(-1)).toBe(8);
  expect(chatsStore.peekCacheItem("left")).toBeUndefined();
  expect(chatsStore.peekCacheItem("1&3")?.localMessagesList).toEqual(unsent?.localMessagesList);
  expect(chatsStore.peekCacheItem("1&4")).toBeUndefined();
  expect(chatsStore.peekCacheItem("1&5")?.isDeleted).toBe(false);
  chatsStore.unsubscribe(view);
});

test("a long chat list is processed in parts, but each chat is available immediately", async () => {
  const many = Array.from({ length: 1000 }, (_, id) => listed({ gid: `g${id}`, id }));
  push("chatGetList", [...many, listed({ gid: "left" })]);
  await vi.waitFor(() => expect(chatsStore.isReady).toBe(true));
  await chatsStore.unsaved.flush();
  const written = vi.spyOn(chatsStore.unsaved, "add");
  const taken = vi.fn();
  await Promise.all([
    chatsStore.storeChatsFromRemote(
      many.map((chat) => (chat.gid === "g800" ? { ...chat, name: "Renamed" } : chat)),
      taken,
    ),
    // Meanwhile somebody opens a chat from further down, and a colleague founds a group.
    Promise.resolve().then(() => {
      expect(taken).not.toHaveBeenCalled();
      expect(chatsStore.peekCacheItem("g800")?.name).toBe("Renamed");
      push("chatCreate", listed({ gid: "new" }));
    }),
  ]);
  expect(taken.mock.calls.length).toBeGreaterThan(3);
  const gids = many.map(({ gid }) => gid);
  expect(chatsStore.allKeys).toEqual(expect.arrayContaining([...gids, "new"]));
  expect(chatsStore.allKeys).not.toContain("left");
  const writtenGids = written.mock.calls.map(([gid]) => gid);
  expect(gids.filter((gid) => writtenGids.includes(String(gid)))).toEqual(["g800"]);
});

test("the number of unread messages is updated with each change of a chat", () => {
  push("chatGetList", [listed(), listed({ gid: "h", id: 8, lastMessageInfo: said(7) })]);
  const steps: [ServerMethod, unknown, number][] = [
    ["messageSend", [said(6), said(7)], 4],
    ["chatMute", { gid: "g", mute: true }, 2],
    ["messageSend", [said(8)], 2],
    ["chatMute", { gid: "g", mute: false }, 5],
    ["chatKick", { gid: "h", members: [2, 3] }, 3],
    ["chatCreate", listed({ gid: "h", id: 8, lastMessageInfo: said(7) }), 5],
    ["chatDismiss", { gid: "h", dismissDate: 1_700_000_000 }, 3],
    ["chatSetLastReadMessageByIndex", { gid: "g", id: 7 }, 1],
  ];
  for (const [method, data, total] of steps) {
    push(method, data);
    expect(chatsStore.getUnreadMessageCount(), method).toBe(total);
  }
  chatsStore.muteChatUnreadMessages("g");
  expect(chatsStore.getUnreadMessageCount()).toBe(0);
});

test("a public group that is only displayed doesn't become one of the user's chats", async () => {
  push("chatGetList", [listed()]);
  answer = ({ params }) => listed({ gid: params?.[0], public: true, members: [2, 3] });
  expect(chatsStore.getChat("public", false, true)).toBeUndefined();
  await vi.waitFor(() => expect(chatsStore.peekCacheItem("public")?.name).toBe("Group"));
  expect(chatsStore.getGroupsChats().map(({ gid }) => gid)).toEqual(["g"]);
});

test("a chat with an unsent message is listed among the recent ones", () => {
  const old = { lastMessageInfo: said(5), lastReadMessageIndex: 5, editedDate: 1_600_000_000 };
  push("chatGetList", [listed(old), listed({ ...old, gid: "h", id: 8 })]);
  chatsStore.getChat("1&3");
  chatsStore.getChat("1&4");
  const recent = () => chatsStore.getRecentChats({ includeStar: false }).map(({ gid }) => gid);
  expect(recent()).toEqual([]);
  for (const cgid of ["g", "1&3"]) chatMessagesStore.store({ cgid, user: ME, content: "unsent" });
  expect(recent().sort()).toEqual(["1&3", "g"]);
});

test("recent contacts are sorted by time, not by number of messages", () => {
  membersStore.store([3, 4, 5].map((id) => ({ id, account: `a${id}` })));
  const talk = (other: number, index: number, id: number) =>
    listed({
      ...{ gid: `1&${other}`, id: other, type: "one2one", members: [ME, other] },
      lastMessageInfo: said(index, { id, cgid: `1&${other}` }),
    });
  push("chatGetList", [talk(3, 900, 1000), talk(4, 2, 3000), talk(5, 50, 2000)]);
  expect(chatsStore.getRecentContactMembers(2).map(({ id }) => id)).toEqual([4, 5]);
});

test("a change only moves its own chat in a long list of recent ones", async () => {
  const many = Array.from({ length: 300 }, (_, id) =>
    listed({ gid: `g${id}`, id, lastMessageInfo: said(id + 1), star: id % 10 === 0 }),
  );
  push("chatGetList", many);
  await vi.waitFor(() => expect(chatsStore.isReady).toBe(true));
  chatsStore.channel.publishNow([]);
  let gids = chatsStore.listRecentGids();
  const update = vi.fn((changed: readonly Chat[]) => {
    gids = chatsStore.updateRecentGids(gids, changed);
  });
  const subscription = chatsStore.subscribeAny(update);
  onTestFinished(() => void chatsStore.unsubscribe(subscription));
  const steps: [ServerMethod, unknown][] = [
    ["messageSend", [said(400, { cgid: "g7" }), said(401, { cgid: "g9" })]],
    ["chatStar", { gid: "g31", star: true }],
    ["chatStar", { gid: "g30", star: false }],
    ["chatFreeze", { gid: "g100", freeze: true }],
    ["chatFreeze", { gid: "g100", freeze: false }],
    ["chatKick", { gid: "g101", members: [2, 3] }],
    ["chatCreate", listed({ gid: "new", lastMessageInfo: said(500, { cgid: "new" }) })],
  ];
  const sorted = vi.spyOn(chatsStore, "queryChats");
  for (const [method, data] of steps) {
    push(method, data);
    chatsStore.channel.publishNow([]);
    expect(sorted).not.toHaveBeenCalled();
    expect(gids, method).toEqual(chatsStore.listRecentGids());
    sorted.mockClear();
  }
});

test("a hidden chat is removed from the recent ones", () => {
  push("chatGetList", [listed({ star: true }), listed({ gid: "h", id: 8, star: true })]);
  const recent = () => chatsStore.getRecentChats().map(({ gid }) => gid);
  expect(recent().sort()).toEqual(["g", "h"]);
  push("chatFreeze", { gid: "g", freeze: true });
  expect(recent()).toEqual(["h"]);
});

test("chats without a name are named in the current language", async () => {
  await enter(undefined, { privateChat: true });
  lang.change("zh-cn", { "chat.privateChat.name": "我", "chat.systemGroup.name": "全体同事" });
  push("chatGetList", [listed(), listed({ gid: "all", id: 9, type: "system", name: "" })]);
  const names = () => ["1&1", "all", "g"].map((gid) => chatsStore.peekCacheItem(gid)?.name);
  expect(names()).toEqual(["我", "全体同事", "Group"]);
  lang.change("en", { "chat.privateChat.name": "{0} (me)", "chat.systemGroup.name": "All staff" });
  const user = getCurrentUser() as User;
  user.realname = "Mia";
  events.emit("lang.change", lang);
  expect(names()).toEqual(["Mia (me)", "All staff", "Group"]);
  user.realname = "Maria";
  chatsStore.updateFromMembers([user]);
  expect(names()).toEqual(["Maria (me)", "All staff", "Group"]);
});

test("messages that were read offline are reported to the server after the next chat list", () => {
  push("chatGetList", [listed({ lastMessageInfo: said(9) })]);
  vi.mocked(socket.sendAndListen).mockRejectedValueOnce(new Error("offline"));
  expect(chatsStore.muteChatUnreadMessages("g")).toBe(true);
  asked.length = 0;
  push("chatGetList", [listed({ lastMessageInfo: said(9) })]);
  expect(asked.map(({ method, params }) => [method, params])).toEqual([
    ["chatSetLastReadMessageByIndex", ["g", 9]],
  ]);
});

test.each([
  [
    "still in the group if the list of remaining members contains them",
    { members: [1, 2, 3] },
    false,
  ],
  ["removed", { members: [2, 3] }, true],
  ["still in the group if the server sends no member list, as for large groups", {}, false],
])("the user is %s", (_, data, isGone) => {
  push("chatGetList", [listed()]);
  push("chatKick", { gid: "g", ...data });
  expect(held()?.isDeleted).toBe(isGone);
});

test.each<[string, ServerMethod, object]>([
  ["gets a new owner", "chatChangeOwnership", { members: [2, 3] }],
  ["is large and gets a new owner", "chatChangeOwnership", { members: undefined }],
  ["is large and loses a member", "chatKick", { members: undefined }],
])("another group isn't added to the super administrator's chats when it %s", async (...row) => {
  const [, method, data] = row;
  getCurrentUser()?.$set("admin", "super");
  answer = ({ method: name, params }) =>
    name === "chatGetMembers" && push("chatGetMembers", { gid: params?.[0], members: [2, 3] });
  expect(push(method, listed({ gid: "foreign", ...data }))).toMatchObject({ gid: "foreign" });
  if (method === "chatKick") {
    await vi.waitFor(() =>
      expect(asked).toContainEqual(expect.objectContaining({ params: ["foreign"] })),
    );
  }
  await new Promise((resolve) => setTimeout(resolve));
  expect(chatsStore.peekCacheItem("foreign")).toBeUndefined();
});

test("a large group is added to the super administrator's chats when they join or are invited", async () => {
  getCurrentUser()?.$set("admin", "super");
  push("chatJoin", listed({ gid: "joined", members: undefined }));
  expect(chatsStore.peekCacheItem("joined")?.isDeleted).toBe(false);
  answer = ({ method }) =>
    method === "chatGetMembers" && push("chatGetMembers", { gid: "g", members: [1, 2, 3] });
  push("chatInvite", listed({ members: undefined }));
  await vi.waitFor(() => expect(held()?.members.size).toBe(3));
});

test("a new member of a large group is known, although the server doesn't send the list of members", async () => {
  push("chatGetList", [listed()]);
  answer = ({ method }) =>
    method === "chatGetMembers" && push("chatGetMembers", { gid: "g", members: [1, 2, 3] });
  push("chatInvite", { gid: "g" });
  await vi.waitFor(() => expect(held()?.members.size).toBe(3));
});

test.each([
  ["the next chat list", (record: RawValues) => push("chatGetList", [record])],
  ["its record", (record: RawValues) => push("chatCreate", record)],
  ["an invitation", (record: RawValues) => push("chatInvite", record)],
])("a group that the user rejoined is available again under its new name with %s", (_, tell) => {
  push("chatGetList", [listed()]);
  push("chatKick", { gid: "g", members: [2, 3] });
  expect(held()?.isDeleted).toBe(true);
  tell(listed({ name: "Renamed" }));
  expect(held()).toMatchObject({ isDeleted: false, name: "Renamed" });
  push("messageSend", [said(6)]);
  expect(held()?.lastMessageIndex).toBe(6);
});

test("an invalid record doesn't affect the others", () => {
  push("chatGetList", [{ type: "one2one" }, listed()]);
  expect(push("messageSend", [said(6), { cgid: "g", date: Symbol("x") }, said(7)])).toBe(true);
  expect(held()?.lastMessageIndex).toBe(7);
});

test("a recalled message is removed, also if the server only sends its empty record", () => {
  push("chatGetList", [listed()]);
  push("messageSend", said(6));
  push("messageRetract", said(6, { content: "", deleted: true }));
  expect(chatMessagesStore.peekCacheItem(1006)?.retracted).toBe(true);
});

test("a notification can't replace another message", () => {
  push("chatGetList", [listed()]);
  chatMessagesStore.store(said(5));
  const content = JSON.stringify({ id: 1005, cgid: "g", index: 5, title: "Gotcha" });
  const notification = { id: 77, cgid: "notification", index: 0, contentType: "object", content };
  push("syncNotifications", [notification]);
  expect(chatMessagesStore.peekCacheItem(1005)?.content).toBe("text 5");
  expect(chatMessagesStore.peekCacheItem(77)).toMatchObject({ cgid: "notification" });
});

test("without a bot, notifications are numbered once and available after a restart", async () => {
  const notify = (id: number) => push("syncNotifications", [{ id, title: `note ${id}` }]);
  const shown = () => chatsStore.peekCacheItem("notification")?.latestMessageIndexes;
  const titles = () =>
    chatMessagesStore
      .getMessages(shown() ?? [], "notification", "index")
      .map((message) => message?.data.title);
  const name = getCurrentUser()?.account;
  push("chatGetList", [listed()]);
  for (const id of [501, 502]) notify(id);
  await chatMessagesStore.catchUp.run();
  notify(503);
  await vi.waitFor(() => expect(titles()).toEqual(["note 501", "note 502", "note 503"]));
  await chatMessagesStore.unsaved.flush();
  await chatsStore.unsaved.flush();
  await enter("somebody else");
  await enter(name);
  push("chatGetList", [listed()]);
  // The server sends the last notifications again.
  for (const id of [502, 503]) notify(id);
  // On a busy machine, they are saved before they have their numbers again.
  await chatMessagesStore.unsaved.flush();
  await chatMessagesStore.catchUp.run();
  await vi.waitFor(() => expect(titles()).toEqual(["note 501", "note 502", "note 503"]));
  expect(shown()).toEqual([1, 2, 3]);
});

test("with a bot, a notification is placed once after the last message", async () => {
  await enter(undefined, { tavobot: true });
  const lastMessageInfo = said(4, { cgid: "1&tavobot" });
  const bot = { gid: "1&tavobot", type: "bot", lastMessageInfo, lastReadMessageIndex: 4 };
  push("chatGetList", [listed(bot)]);
  const notify = (id: number) => push("syncNotifications", [{ id, title: `note ${id}` }]);
  for (const id of [61_485_859, 61_485_860, 61_485_859]) notify(id);
  const chat = chatsStore.peekCacheItem("1&tavobot");
  expect(chat?.latestMessageIndexes.map((index) => index.toFixed(10))).toEqual([
    "4.0000000000",
    "4.0061485859",
    "4.0061485860",
  ]);
  expect(chat?.hasUnreadMessages).toBe(true);
});

test("a notification without a number from the server is placed after the last message", async () => {
  await enter(undefined, { tavobot: true });
  const inBot = (index: number) => said(index, { cgid: "1&tavobot" });
  const bot = { gid: "1&tavobot", type: "bot", lastMessageInfo: inBot(4), lastReadMessageIndex: 4 };
  push("chatGetList", [listed(bot)]);
  push("syncNotifications", [{ title: "from an extension" }]);
  const chat = chatsStore.peekCacheItem("1&tavobot");
  expect(Math.floor(chat?.lastMessageIndex ?? 0)).toBe(4);
  push("messageSend", [inBot(5)]);
  expect(chat).toMatchObject({ lastMessageIndex: 5, unreadMessagesCount: 2 });
  await enter();
  push("chatGetList", [listed()]);
  await chatMessagesStore.catchUp.run();
  push("syncNotifications", [{ title: "from an extension" }]);
  expect(chatsStore.peekCacheItem("notification")).toMatchObject({ unreadMessagesCount: 1 });
});

test("data that was loaded for one account isn't used for the next", () => {
  const listener = vi.fn();
  chatsStore.subscribeChatsReadyEvent(listener);
  vi.useFakeTimers();
  push("chatGetList", [listed()]);
  chatsStore.reset("somebody else");
  vi.runAllTimers();
  vi.useRealTimers();
  expect(listener).not.toHaveBeenCalled();
});

test("a message that doesn't exist is requested once per connection", async () => {
  push("chatGetList", [listed({ lastMessageInfo: said(9) })]);
  answer = ({ method }) => (method === "messageGetListByIndexes" ? [said(8)] : undefined);
  const find = () => chatMessagesStore.asyncGetMessages("g", [7, 8], "index");
  expect((await find()).map((message) => message?.content)).toEqual([undefined, "text 8"]);
  await find();
  expect(asked.filter(({ method }) => method === "messageGetListByIndexes")).toHaveLength(1);
});

test("a missing message is looked up in the database once, however often it is rendered", async () => {
  const read = vi.spyOn(db.messages as NonNullable<typeof db.messages>, "bulkGet");
  for (let drawing = 0; drawing < 3; drawing++) {
    expect(chatMessagesStore.getMessage(4711, "g")).toBeUndefined();
    await read.mock.results[0]?.value;
  }
  expect(read).toHaveBeenCalledTimes(1);
});

test("a message that arrives after it was looked up can be found", async () => {
  push("chatGetList", [listed({ lastMessageInfo: said(9) })]);
  const id = 1003;
  expect(await chatMessagesStore.asyncGetMessages("g", [3], "index")).toEqual([undefined]);
  chatMessagesStore.getMessage(id);
  push("messageUpdate", [said(3)]);
  await chatMessagesStore.unsaved.flush();
  chatMessagesStore.forgetUnused([id]);
  expect(chatMessagesStore.isNowhere("g", 3)).toBe(false);
  await vi.waitFor(() => expect(chatMessagesStore.getMessage(id)?.content).toBe("text 3"));
});

test("a message that is sent again stays the same, and isn't sent if it has already arrived", async () => {
  push("chatGetList", [listed()]);
  answer = ({ method }) => {
    if (method === "messageSend") throw new Error("timed out");
  };
  getCurrentUser()?.config.setChatReplyTo("g", 1001);
  await sendTextMessage("hello", { gid: "g" });
  const [id = 0] = held()?.localMessagesList ?? [];
  const message = chatMessagesStore.peekCacheItem(id);
  expect(message).toMatchObject({ isSendFailed: true, replyTo: 1001 });
  if (!message) return;
  getCurrentUser()?.config.setChatReplyTo("g", 1002);
  asked.length = 0;
  const { sendChatMessage } = await import("@/core/im/im-server/send-message");
  // The message arrives with the missed ones, just before it would be sent again.
  const repeated = sendChatMessage(message);
  push("messageSend", [said(6, { ...message.plainServer() })]);
  await repeated;
  expect(asked.map(({ method }) => method)).not.toContain("messageSend");
  expect(message.replyTo).toBe(1001);
  expect(held()?.localMessagesList).toEqual([]);
});
