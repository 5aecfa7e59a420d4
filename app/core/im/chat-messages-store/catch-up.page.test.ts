/*
 * Runs the message catch-up against a fake server and checks which requests go out and what the
 * stores hold afterwards. Requests made through `sendAndListen` land in `asked` and get their
 * reply from `answer`, which tests swap midway to turn a lost reply into a successful one. Tests
 * that count requests or change replies mostly await `whenDone` first, so that the requests of the
 * initial connection don't mix with their own.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { db } from "@/core/db";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { sendChatMessage, sendTextMessage } from "@/core/im/im-server/send-message";
import { setOpenedChatSource } from "@/core/im/opened-chat";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { chatMessagesStore } from ".";

setDebugLogLevel(0);

const { catchUp } = chatMessagesStore;
/**
 * The id follows the index, so message 5 has id 1005. `fields` is spread last and can override any
 * default.
 */
const said = (index: number, fields: object = {}) => ({
  ...{ id: 1000 + index, index, gid: `m${index}`, cgid: "g", user: 2, date: 1_700_000_000 },
  ...{ type: "normal", contentType: "plain", content: `text ${index}`, data: "" },
  ...fields,
});
/**
 * Creates the rejection per call, so no rejected promise exists before a request handles it.
 */
const getNoAnswer = () => Promise.reject(new Error("no answer"));

let asked: string[];
/** Returns the server's reply to a method. */
let answer: (method: string) => unknown;
const count = (method: string): number => asked.filter((one) => one === method).length;

beforeEach(async () => {
  asked = [];
  answer = () => [];
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The socket counts as connected throughout. Tests imitate an outage with rejected requests or
  // `endConnection`.
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  // Looks up `answer` at request time, so a replacement also affects retries that are already
  // scheduled.
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method } = SocketMessage.create(value);
    asked.push(method);
    return answer(method) as never;
  });
  await enter(["messageSyncMissed"]);
  list({ gid: "g", lastMessageInfo: said(5) });
});
afterEach(async () => {
  // `restoreAllMocks` only undoes spies, so the opened chat would otherwise leak into the next
  // test.
  setOpenedChatSource(() => null);
  vi.restoreAllMocks();
  await leave();
});

test("before a message is sent again, the client checks whether the server already has it", async () => {
  await catchUp.whenDone();
  answer = getNoAnswer;
  await sendTextMessage("hello", { gid: "g" });
  const [message] = chatMessagesStore.getMessages(getChat("g").localMessagesList);
  if (!message) throw new Error("The message is gone.");
  answer = (method) =>
    method === "messageSyncMissed" ? [said(6, { ...message.plainServer() })] : [];
  await sendChatMessage(message);
  // The failed first attempt is included, so 1 means that the second call didn't send the message
  // again.
  expect(count("messageSend")).toBe(1);
  expect(getChat("g")).toMatchObject({ lastMessageIndex: 6, localMessagesList: [] });
});

test("a new connection requests missed messages while the previous one is still waiting to retry", async () => {
  await catchUp.whenDone();
  asked = [];
  answer = getNoAnswer;
  void catchUp.recover();
  await vi.waitFor(() => expect(count("messageSyncMissed")).toBe(1));
  chatMessagesStore.endConnection();
  answer = () => [];
  void catchUp.recover();
  // The old loop sleeps 2000 ms after its failure, but `waitFor` gives up after 1000 ms by
  // default. The second request must therefore come from the new connection.
  await vi.waitFor(() => expect(count("messageSyncMissed")).toBe(2));
});

test("missed messages are requested again until the reply arrives", async () => {
  await catchUp.whenDone();
  asked = [];
  answer = getNoAnswer;
  // Must precede `recover`, whose delays would otherwise run in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const recovered = catchUp.recover();
  // After the initial 200 ms the waits double from 2000 ms, so requests go out at 200, 2200 and
  // 6200 ms. The next is due at 14,200 ms, within the following advance.
  await vi.advanceTimersByTimeAsync(10_000);
  const lost = count("messageSyncMissed");
  expect(lost).toBeGreaterThan(1);
  answer = () => [];
  await vi.advanceTimersByTimeAsync(60_000);
  await recovered;
  expect(count("messageSyncMissed")).toBe(lost + 1);
});

test("if the reply to a sent message was lost, the message is requested", async () => {
  const find = () => chatMessagesStore.asyncGetMessages("g", [4], "index");
  answer = getNoAnswer;
  expect(await find()).toEqual([undefined]);
  // The failed lookup must not be remembered as a missing message, or this second one would find
  // nothing either.
  answer = () => [said(4)];
  expect(await find()).toEqual([expect.objectContaining({ content: "text 4" })]);
});

test("a chat that was opened while offline is filled after the reconnect", async () => {
  setOpenedChatSource(() => "g");
  answer = getNoAnswer;
  chatMessagesListStore.getList("g");
  await vi.waitFor(() => expect(chatMessagesListStore.getList("g").loading).toBe(false));
  answer = (method) =>
    method === "messageGetListByIndexes" ? [1, 2, 3, 4].map((index) => said(index)) : [];
  list({ gid: "g", lastMessageInfo: said(5) });
  // Indexes 1 to 4 come from the reply, 5 from the chat's last message.
  await vi.waitFor(() => expect(chatMessagesListStore.getList("g").list).toEqual([1, 2, 3, 4, 5]));
});

test("a hidden chat is shown again if it got a message while offline", async () => {
  await catchUp.whenDone();
  chatMessagesStore.endConnection();
  answer = (method) => (method === "messageSyncMissed" ? [said(6)] : []);
  list({ gid: "g", lastMessageInfo: said(6), lastReadMessageIndex: 5, freeze: true });
  await vi.waitFor(() => expect(count("chatFreeze")).toBe(1));
  // The last message is 6 and the last read one 5, which leaves one unread.
  expect(getChat("g")).toMatchObject({ frozen: false, unreadMessagesCount: 1 });
});

test("loaded messages that don't concern the user aren't counted as unread, also on the badge", async () => {
  list({ gid: "g", lastMessageInfo: said(8), lastReadMessageIndex: 5 });
  const totals: number[] = [];
  const { unsubscribe } = subscribeUnreadMessagesChange((total) => totals.push(total));
  await vi.waitFor(() => expect(totals.at(-1)).toBe(3));
  // Messages 6, 7 and 8 count as unread until 7 turns out to have a reminder for user 3 only,
  // which lowers the total from 3 to 2.
  answer = () => [said(7, { data: { reminders: [3] } })];
  await chatMessagesStore.asyncGetMessages("g", [7], "index");
  await vi.waitFor(() => expect(totals.at(-1)).toBe(2));
  unsubscribe();
});

test("the displayed messages stay when missed ones are added to a chat", async () => {
  const countUp = (from: number, to: number) =>
    Array.from({ length: to - from + 1 }, (_, step) => from + step);
  chatMessagesStore.store(countUp(6, 60).map((index) => said(index)));
  chatMessagesListStore.getList("g");
  list({ gid: "g", lastMessageInfo: said(90) });
  const shown = () => chatMessagesListStore.getList("g").list;
  await vi.waitFor(() => expect(shown().at(-1)).toBe(90));
  // Index 5 comes from the setup. The 30 new indexes are appended without dropping the displayed
  // ones.
  expect(shown()).toEqual(countUp(5, 90));
  list({ gid: "g", lastMessageInfo: said(900) });
  await vi.waitFor(() => expect(shown().at(-1)).toBe(900));
  // Jumping from 90 to 900 is too far to fill, so the list restarts with the newest 21 indexes.
  expect(shown()).toEqual(countUp(880, 900));
});

test("without a sync point, messages after the newest message are requested, not those after a notification", async () => {
  // Writes pending messages to the database first, because the reset and reopening below must find
  // message 5 there.
  await chatMessagesStore.unsaved.flush();
  await db.messages?.put({ ...said(9), id: 5e15, type: "notification" });
  const { identify = "" } = chatMessagesStore;
  chatMessagesStore.reset("somebody else");
  await chatMessagesStore.open(identify);
  // This is the id of message 5. Taking the notification's far larger id would skip the messages
  // in between.
  expect(catchUp.syncPoint.value).toBe(1005);
});
