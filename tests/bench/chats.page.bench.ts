/*
 * Measures how the page's message stores cope with many messages, without a real server. Data
 * reaches the stores through push, which calls the handlers for server messages directly, while
 * the socket's sending methods are replaced by mocks. Tests first enter an account, which opens
 * its database, then push a chat list and after that the messages or the catch-up to be timed. The
 * socket mocks, the reply for missed messages and the ID counter are shared by the tests, and the
 * databases are deleted at the end.
 */
import "@/platform/testing/bridge";
import { Dexie } from "dexie";
import { afterAll, beforeAll, test, vi } from "vitest";
import { initUserDatabase } from "@/core/db";
import { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { imServerHandlers } from "@/core/im/im-server-handlers";
import { createUser, setCurrentUser } from "@/core/profile";
import { startStores } from "@/core/runtime/services";
import { socket } from "@/core/server/app-socket";
import type { ServerMethod } from "@/core/server/server-methods";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { findLongestWait } from "./longest-wait";
import { compare, report, undisturbed } from "./ratio";

const PUSHED = 10_000;
const MISSED = 100_000;
const SAVED = 1_000_000;
const minutes = 60_000;

/**
 * Shared by the tests and never set back, so no two messages get the same ID.
 */
let nextID = 2_000_000;

/**
 * Creates a new message at each call: the same chat and index give another id and gid the next
 * time, so repeated runs add rows instead of replacing them.
 */
const said = (cgid: string, index: number) => ({
  ...{ id: nextID++, index, gid: crypto.randomUUID(), cgid, user: 2, date: 1_700_000_000 },
  ...{ type: "normal", contentType: "plain", content: "I can reproduce it.", data: "" },
  deleted: false,
});

/**
 * The read index may lie below the last one: 900,000 read of 1,000,000 leaves 100,000 messages
 * after the reader's place.
 */
const listed = (gid: string, last: number, read: number) => ({
  ...{ gid, id: 7, type: "group", name: gid, members: [1, 2], lastReadMessageIndex: read },
  lastMessageInfo: said(gid, last),
});

/**
 * Goes past the network, so that the time covers just the page's own handling. Data that gives no
 * message, or a method without a handler function, is silently dropped.
 */
function push(method: ServerMethod, data: unknown): void {
  const message = SocketMessage.receive({ method, data });
  const handler = imServerHandlers[method];
  if (message && typeof handler === "function") handler(message, socket);
}

/** The server's reply to a request for missed messages. */
let missed: readonly unknown[] = [];

/**
 * Entering an account a second time leads back to the rows saved under it, which the start
 * benchmark relies on. The ID is set before the database is opened.
 */
async function enter(account: string): Promise<void> {
  const user = createUser({ server: "https://a.b", account });
  setCurrentUser(user);
  user.id = 1;
  user.setVersionSupport({ messageSyncMissed: true });
  await initUserDatabase(user.keepIdentify());
}

beforeAll(() => {
  setDebugLogLevel(0);
  startStores();
  // Nothing leaves the page: sending resolves with the created message, and a request is answered
  // with the missed messages or, for other methods, an empty list.
  vi.spyOn(socket, "send").mockImplementation(async (value) => SocketMessage.create(value));
  vi.spyOn(socket, "sendAndListen").mockImplementation(
    async (value) =>
      (SocketMessage.create(value).method === "messageSyncMissed" ? missed : []) as never,
  );
});

/**
 * Remaining databases slow down the next measurement, since the browser keeps all in the same
 * files.
 */
afterAll(async () => {
  for (const name of await Dexie.getDatabaseNames()) await Dexie.delete(name);
});

test("storing and publishing 10,000 received messages", async () => {
  await enter("pushes");
  push("chatGetList", [listed("busy", 1, 1)]);
  const bare = new Dexie("bare messages");
  // The same indexes as in the app's own table, so that the baseline pays for their upkeep too.
  bare.version(1).stores({ ChatMessage: ChatMessage.SCHEMA.indexFormat });
  await bare.open();
  let index = 1;
  await compare({
    name: "pushed messages against the bare database",
    baseline: async () => {
      // The rows are created within the run, because the subject also creates its messages while
      // it is timed.
      const rows = Array.from({ length: PUSHED }, (_, at) => said("busy", at));
      await bare.table("ChatMessage").bulkPut(rows);
    },
    subject: async () => {
      // Subscribes before the first push, since a notification that came earlier would be lost and
      // the wait below would not end.
      const heard = new Promise((resolve) => chatMessagesStore.subscribeAny(resolve));
      // The index goes on across runs: the first pushes 2 to 10,001, the second starts at 10,002.
      // A pushed message is therefore the newest of its chat.
      for (let count = 0; count < PUSHED; count++) push("messageSend", [said("busy", ++index)]);
      await chatMessagesStore.unsaved.flush();
      await heard;
    },
    atMost: 1 / 0.6,
  });
});

test("one more message takes the same time in a chat of ten and of a million messages", async () => {
  await enter("long chat");
  push("chatGetList", [listed("short", 10, 10), listed("long", 1_000_000, 900_000)]);
  // The last index of both chats, kept across runs so that numbering continues without gaps from
  // the list pushed above.
  const places = new Map([
    ["short", 10],
    ["long", 1_000_000],
  ]);
  const write = (gid: string) => async () => {
    for (let count = 0; count < 2000; count++) {
      const index = (places.get(gid) ?? 0) + 1;
      places.set(gid, index);
      push("messageSend", [said(gid, index)]);
      // The value is dropped. Reading it after each message puts the work behind the unread count
      // into the measured time.
      chatsStore.peekCacheItem(gid)?.unreadMessagesCount;
    }
    // Drops the messages that wait to be saved, so that database writes neither count here nor
    // pile up over the rounds.
    chatMessagesStore.unsaved.clear();
  };
  await compare({
    name: "a message in a chat of a million",
    baseline: write("short"),
    subject: write("long"),
    atMost: 1.2,
    rounds: 15,
  });
});

test("missed messages are received while the user types", { timeout: 5 * minutes }, async () => {
  // Starts at index 2, right after the last message that the chat list knows, and ends at 100,001.
  missed = Array.from({ length: MISSED }, (_, at) => said("away", at + 2));
  const waits: number[] = [];
  for (let round = 0; round < 4; round++) {
    // A new account for each round, so that no round finds the missed messages already saved.
    await enter(`missed ${round}`);
    push("chatGetList", [listed("away", 1, 1)]);
    chatMessagesListStore.getList("away");
    // The store outlives the change of account, so its sync point is put back by hand before the
    // messages are fetched again.
    chatMessagesStore.catchUp.syncPoint.reset(1);
    const wait = await findLongestWait(async () => {
      await chatMessagesStore.fetchMissedMessages();
      await chatMessagesStore.unsaved.flush();
    });
    waits.push(wait);
  }
  // The mocked socket looks at this variable when it is called, so later tests would otherwise
  // receive these messages too.
  missed = [];
  report("longest wait for a key, against 50 ms", undisturbed(waits) / 50, 1);
  report("messages kept in memory, against 1000", chatMessagesStore.size / 1000, 1);
});

test("a start takes the same time with a thousand and a million messages", {
  timeout: 20 * minutes,
}, async () => {
  const fill = async (account: string, count: number) => {
    await enter(account);
    // Read after entering, because the account's database is opened there.
    const { database } = (await import("@/core/db")).db;
    // Writes in batches, so that a million rows need not exist at once. A count of 1000 gives a
    // single batch of 1000, and a million gives 50 batches of 20,000.
    for (let start = 0; start < count; start += 20_000) {
      const rows = Array.from({ length: Math.min(20_000, count - start) }, (_, at) =>
        new ChatMessage(said(`chat ${at % 50}`, start + at + 1)).plain(),
      );
      await database?.chatMessages?.bulkPut(rows);
    }
  };
  await fill("few", 1000);
  await fill("many", SAVED);
  // The browser calls back in steps of 50 ms, which would hide the work itself.
  vi.spyOn(window, "requestIdleCallback").mockImplementation((run) =>
    Number(setTimeout(run, 0, { didTimeout: false, timeRemaining: () => 50 })),
  );
  // Both accounts get the same chat list, so what differs between the two starts is the number of
  // saved rows.
  const chats = Array.from({ length: 50 }, (_, at) => listed(`chat ${at}`, SAVED, SAVED));
  const start = (account: string) => async () => {
    await enter(account);
    push("chatGetList", chats);
    await chatMessagesStore.catchUp.run();
  };
  await compare({
    name: "a start with a million messages",
    baseline: start("few"),
    subject: start("many"),
    atMost: 1.2,
    rounds: 9,
  });
});
