/*
 * Measures opening, switching and filling chats on the real chats page, with simulated accounts
 * instead of a server. The tests fill the stores, draw the page with showPage and change chats
 * through the location hash, as open does. Results are compared with a shorter chat list, an
 * earlier state of the same page or a plain list. Times from open are wall-clock time, while
 * switches and incoming messages are read as main-thread work. Each account that is entered has to
 * be left again, and its page removed, before the next one.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { initChatViewCache } from "@/core/im/im-ui/view-cache";
import { enter, leave, list, push } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsPage from "@/views/chats";
import { useHashLocation } from "@/views/common/hash-location";
import { findLongestWait } from "./longest-wait";
import { readWork, watchMainThread } from "./main-thread";
import PlainList from "./plain-list";
import { medianOf, report, timeOf, undisturbed } from "./ratio";

setDebugLogLevel(0);

const FEW = 50;
const MANY = 5000;
const VISITED = 12;
const MESSAGES = 20;
const ROUNDS = 3;
/** Of a chat that somebody reads from its beginning. */
const LONG = 2000;
const START = new Date(2026, 2, 11, 9).getTime();

const gidOf = (chat: number): string => `group-${chat}`;

/** The first chats have the newest messages, so they are at the top of the list. */
const idOf = (chat: number, index: number): number => (MANY - chat) * 10_000 + index;

/**
 * The date depends on the index alone, so messages at the same place in different chats have the
 * same date. Their order across chats comes from the ids.
 */
const said = (chat: number, index: number): RawValues => ({
  ...{ id: idOf(chat, index), index, gid: `m${chat}-${index}`, cgid: gidOf(chat), user: 2 },
  ...{ type: "normal", contentType: "plain", date: START + index * 100_000 },
  content: `Message ${index}`,
});

/** Simulates the server's chat list. */
function listChats(count: number, lengthOf = (_chat: number) => MESSAGES): void {
  const chats = Array.from({ length: count }, (_, chat) => {
    const last = lengthOf(chat);
    const about = { id: chat + 1, gid: gidOf(chat), name: `Group ${chat}` };
    // The last message counts as read, so the chats start without unread ones.
    return { ...about, lastReadMessageIndex: last, lastMessageInfo: said(chat, last) };
  });
  list(...chats);
}

/** Draws the chats page. The answer removes it. */
async function showPage(): Promise<() => void> {
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { position: "fixed", inset: "0" });
  const root = createRoot(page);
  root.render(<Section />);
  // The rows come from the stores after the first render, so the page is usable only when an entry
  // is there.
  await vi.waitFor(() => expect(page.querySelector(".app-menu-chat-item")).not.toBeNull());
  return () => {
    root.unmount();
    page.remove();
  };
}

/**
 * Turns the hash into the route that the chats page expects. The url /chats/recents/group-3 splits
 * into an empty part, chats, recents and group-3; the empty one is skipped.
 */
function Section() {
  const [url] = useHashLocation();
  const [, app, filterType, id] = url.split("/");
  return <ChatsPage className="" match={{ url, params: { app, filterType, id } }} />;
}

const wait = (time: number): Promise<unknown> =>
  new Promise((resolve) => setTimeout(resolve, time));

/** Waits for the next task. Nested timers would take at least 4 ms each. */
const soon = (): Promise<unknown> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      // Closing one port closes the channel. open calls this in a tight loop, so channels would
      // pile up otherwise.
      port1.close();
      resolve(null);
    };
    port2.postMessage(null);
  });

/** Time from the click until the messages are laid out. */
async function open(chat: number, last = MESSAGES): Promise<number> {
  const start = performance.now();
  location.hash = `#/chats/recents/${gidOf(chat)}`;
  const bubble = `message-${idOf(chat, last)}`;
  // A missing row gives undefined and a row in a hidden chat gives 0, so both keep the loop going.
  // Reading the height also forces the layout, which makes it part of the time.
  while (!document.getElementById(bubble)?.getBoundingClientRect().height) await soon();
  return performance.now() - start;
}

async function visit(): Promise<number[]> {
  const times: number[] = [];
  // Starts at 1, because chat 0 is the one that measure opens beforehand.
  for (let chat = 1; chat <= VISITED; chat++) {
    times.push(await open(chat));
    // Lets the work after opening end, so that it does not slow down the next chat. The pause is
    // not part of the time.
    await wait(150);
  }
  return times;
}

interface Visits {
  readonly first: number[];
  readonly again: number[];
}

/** Creates a new user with `count` chats and opens the same few, at the same positions. */
async function measure(count: number): Promise<Visits> {
  await enter();
  listChats(count);
  // Only chats 0 to 12 get messages, 13 * 20 = 260 in all, however long the list is. Place 47
  // becomes message 8 of chat 2.
  const messages = Array.from({ length: (VISITED + 1) * MESSAGES }, (_, place) =>
    said(Math.floor(place / MESSAGES), (place % MESSAGES) + 1),
  );
  chatMessagesStore.store(messages, { putToDatabase: false });
  const removePage = await showPage();
  await open(0);
  await wait(1000);
  // The properties are evaluated in order, so the second visit starts after the first has ended
  // and finds the chats already opened once.
  const visits = { first: await visit(), again: await visit() };
  removePage();
  await leave();
  return visits;
}

beforeAll(async () => {
  await browser.viewport(1000, 750);
  await initLang();
  initChatViewCache();
});
beforeEach(() => {
  // Logging would take longer than what is measured.
  for (const name of ["warn", "error", "log"] as const) vi.spyOn(console, name).mockReturnValue();
});

test("opening a chat among 5,000 and among 50", { timeout: 240_000 }, async () => {
  // The first run is dropped, so what is loaded or compiled only once does not count for either
  // side.
  await measure(FEW);
  const [few, many]: [Visits[], Visits[]] = [[], []];
  // Measured in turns, since the speed of browser and machine changes over time.
  for (let round = 0; round < ROUNDS; round++) {
    many.push(await measure(MANY));
    few.push(await measure(FEW));
  }
  // Console output is silenced before each test, so it has to be restored before results are
  // printed.
  vi.restoreAllMocks();
  for (const [name, kind] of [
    ["a chat opened for the first time", "first"],
    ["a chat opened again", "again"],
  ] as const) {
    // Joins the 3 rounds of 12 visits into 36 times for each side.
    const [base, own] = [few, many].map((rounds) =>
      undisturbed(rounds.flatMap((visits) => visits[kind])),
    );
    console.log(`${name}: ${base?.toFixed(1)} → ${own?.toFixed(1)} ms`);
    report(name, Number(own) / Number(base), 1.2);
  }
});

/** Main-thread time for each switch between two chats. */
async function switchChats(): Promise<number> {
  const costs: number[] = [];
  // Goes to chat 0 in even rounds and to chat 1 in odd ones. The last round is 23, so chat 1 is
  // open at the end and a call that follows at once begins with a real switch.
  for (let round = 0; round < 24; round++) {
    const start = await readWork();
    await open(round % 2);
    // Inside the measured span, so work that follows the switch is counted with it.
    await wait(150);
    costs.push((await readWork()) - start);
  }
  return undisturbed(costs);
}

/**
 * Looks at the whole document, so rows of chats that are kept but hidden count too.
 */
const countRows = (): number => document.querySelectorAll(".app-message-item[id]").length;

test("switching between chats after others were read", { timeout: 240_000 }, async () => {
  const [long, gid] = [2, gidOf(2)];
  // Only chat 2 is long. The other 49 have 20 messages each.
  const lengthOf = (chat: number): number => (chat === long ? LONG : MESSAGES);
  await enter();
  listChats(FEW, lengthOf);
  // Spread over each message, this replaces its plain content with formatted text, so drawing a
  // row includes the markup.
  const rich = { contentType: "text", content: "A **bold** `word` in a list:\n\n- one\n- two" };
  const messages = Array.from({ length: FEW }, (_, chat) =>
    Array.from({ length: lengthOf(chat) }, (_, place) => ({ ...said(chat, place + 1), ...rich })),
  );
  chatMessagesStore.store(messages.flat(), { putToDatabase: false });
  const removePage = await showPage();
  await watchMainThread();
  await open(0);
  await open(1);
  await wait(1000);
  // The result is dropped. The next call, with the same two chats open, gives the base for both
  // comparisons.
  await switchChats();
  const base = await switchChats();

  await open(long, LONG);
  // Loads up to 100 older messages at a time until the first one is in the list.
  while (chatMessagesListStore.getList(gid).list[0] !== 1) {
    await chatMessagesListStore.loadMoreList(gid, 100);
    await wait(50);
  }
  // More than 2,000 rows means that the long chat is drawn in full and another chat's rows are
  // still in the document.
  await vi.waitFor(() => expect(countRows()).toBeGreaterThan(LONG));
  // Whoever leaves it there goes on reading there.
  const list = document.querySelector(".app-chat:not(.hidden) .app-chat-messages");
  list?.dispatchEvent(new WheelEvent("wheel", { deltaY: -1e6 }));
  await wait(1000);
  await open(0);
  // Measuring starts only when fewer than 500 rows are left, which means that most rows of the
  // long chat are gone. This may happen well after the switch, hence the longer timeout.
  await vi.waitFor(() => expect(countRows()).toBeLessThan(LONG / 4), { timeout: 30_000 });
  const afterLong = await switchChats();

  // Chats 0 to 2 were opened before, so with 3 to 49 all 50 have been.
  for (let chat = long + 1; chat < FEW; chat++) await open(chat);
  await open(0);
  const afterMany = await switchChats();
  vi.restoreAllMocks();
  const [own, all, plain] = [afterLong, afterMany, base].map((cost) => cost.toFixed(1));
  console.log(`a switch: ${plain} ms, after a long chat ${own} ms, after ${FEW} chats ${all} ms`);
  report("a switch after a third chat was read 2,000 messages back", afterLong / base, 1.2);
  report("a switch after all chats were opened", afterMany / base, 1.5);
  removePage();
  await leave();
});

/** Time until a bare list shows the messages of a chat. */
async function drawPlain(chat: number, count: number): Promise<number> {
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { position: "fixed", inset: "0", display: "flex" });
  const root = createRoot(page);
  const messages = Array.from({ length: count }, (_, place) => ({
    index: place + 1,
    text: `${said(chat, place + 1).content}`,
  }));
  const time = await timeOf(() => {
    // The page size equals the number of messages, so all rows are drawn at once. With flushSync
    // they are in the document before the next line asks for the last one.
    flushSync(() => root.render(<PlainList messages={messages} startPageSize={count} />));
    // Forces the layout, so the plain list is measured up to the same point as in open.
    page.querySelector(`#plain-${count}`)?.getBoundingClientRect();
  });
  root.unmount();
  page.remove();
  return time;
}

test("opening a chat of 50 messages, and 100 messages a second in it", {
  timeout: 240_000,
}, async () => {
  const length = 50;
  await enter();
  listChats(FEW, () => length);
  const messages = Array.from({ length: FEW * length }, (_, place) =>
    said(Math.floor(place / length), (place % length) + 1),
  );
  chatMessagesStore.store(messages, { putToDatabase: false });
  const removePage = await showPage();
  const [plain, own]: [number[], number[]] = [[], []];
  for (let chat = 0; chat < FEW; chat++) {
    // The plain list and the page draw the same texts in turns, and the plain one is removed
    // before the chat opens.
    plain.push(await drawPlain(chat, length));
    own.push(await open(chat, length));
    await wait(150);
  }
  const waits: number[] = [];
  // Kept outside the rounds, so the indexes go on from 51 and no round repeats a message of
  // another.
  let index = length;
  for (let round = 0; round < 9; round++) {
    // Measures how long another task has to wait while messages stream in for about two seconds.
    const longest = await findLongestWait(async () => {
      const start = performance.now();
      for (let sent = 0; sent < 200; await wait(5)) {
        // Sends as many as the elapsed time asks for: after 100 ms it goes on until 10 are sent. A
        // late timer is made up for, so the rate stays at 100 a second.
        for (; sent < (performance.now() - start) / 10; sent++) {
          // Chat 49 is the last one opened above, so the messages arrive in the chat on the
          // screen.
          const message = said(FEW - 1, ++index);
          // The new id is above those of all stored messages: the highest of them is 50,000,050
          // and this starts at 50,000,051.
          push("messageSend", [{ ...message, id: MANY * 10_000 + index }]);
        }
      }
    });
    waits.push(longest);
    await wait(500);
  }
  vi.restoreAllMocks();
  // The first four chats are left out on both sides, which leaves 46 of each.
  const [base, time] = [undisturbed(plain.slice(4)), undisturbed(own.slice(4))];
  console.log(`50 messages: ${time.toFixed(1)} ms, in a plain list ${base.toFixed(1)} ms`);
  report("opening a chat of 50 messages beside a plain list", time / base, 5);
  console.log(`the longest waits: ${waits.map((one) => one.toFixed()).join(", ")} ms`);
  // Dividing by 50 turns the wait into a ratio, so a result of 1 means 50 ms.
  report("longest wait for a key at 100 messages a second, against 50 ms", medianOf(waits) / 50, 1);
  removePage();
  await leave();
});

/**
 * Each invitation names a conference number of its own, made from the message id, so no two
 * messages share a meeting.
 */
const invitation = (chat: number, index: number): RawValues => ({
  ...said(chat, index),
  contentType: "object",
  content: JSON.stringify({ type: "conferenceInvite", conferenceNumber: `${idOf(chat, index)}` }),
});

/** What the server has under any number. */
const MEETING = {
  ...{ number: "123456789", status: "open", type: "default", openedDate: 1, openedBy: "2" },
  ...{ invitee: "1,2", moderators: "2", participants: "2", subscribers: "2", topic: "Stand-up" },
  ...{ isPrivate: "0", isInner: "0", reminderTime: "0" },
};

test("opening a chat of 200 invitations to meetings", { timeout: 240_000 }, async () => {
  const length = 200;
  await enter();
  // Every request over this socket gets the same meeting as its answer, whatever it asks for,
  // until the mocks are restored.
  vi.spyOn(socket, "sendAndListen").mockResolvedValue(MEETING);
  listChats(FEW, () => length);
  // Every other chat holds nothing but invitations.
  const messages = Array.from({ length: FEW }, (_, chat) =>
    Array.from({ length }, (_, place) =>
      chat % 2 === 0 ? said(chat, place + 1) : invitation(chat, place + 1),
    ),
  );
  chatMessagesStore.store(messages.flat(), { putToDatabase: false });
  const removePage = await showPage();
  const times: [texts: number[], invitations: number[]] = [[], []];
  for (let chat = 0; chat < FEW; chat++) {
    const time = await open(chat, length);
    // Skips chats 0 to 3. Of the other 46, the 23 even ones go to the texts and the 23 odd ones to
    // the invitations.
    if (chat > 3) times[chat % 2]?.push(time);
    await wait(150);
  }
  vi.restoreAllMocks();
  const [texts, invitations] = times.map(undisturbed);
  console.log(`200 texts: ${texts?.toFixed(1)} ms, 200 invitations: ${invitations?.toFixed(1)} ms`);
  report("a chat of 200 invitations", Number(invitations) / Number(texts), 1.2);
  removePage();
  await leave();
});

/** Main-thread time for each message that comes into one of the newest chats. */
async function takeMessages(): Promise<number> {
  const costs: number[] = [];
  for (let round = 0; round < 24; round++) {
    const start = await readWork();
    // Chats 1 to 3 take turns while chat 0 is open, so the messages come into chats that are not
    // on the screen.
    const chat = 1 + (round % 3);
    // Rises by one after each turn through the three chats: rounds 0 to 2 send message 21, rounds
    // 3 to 5 message 22.
    const index = MESSAGES + 1 + Math.floor(round / 3);
    push("messageSend", [{ ...said(chat, index), id: MANY * 10_000 + round }]);
    // Lets delayed updates run before the second reading. Only work counts, so the idle part of
    // the wait costs nothing.
    await wait(700);
    costs.push((await readWork()) - start);
  }
  return undisturbed(costs);
}

test("a new message with 5,000 and with 50 chats", { timeout: 240_000 }, async () => {
  const measureWith = async (count: number): Promise<number> => {
    await enter();
    listChats(count);
    const removePage = await showPage();
    await vi.waitFor(() => expect(chatsStore.isReady).toBe(true));
    await open(0);
    // Writes out what the chats store still has to save, so that saving the whole list is not
    // charged to the first messages.
    await chatsStore.unsaved.flush();
    await wait(1000);
    const cost = await takeMessages();
    removePage();
    await leave();
    return cost;
  };
  // Called once for all rounds, before the first one, since readWork has nothing to read without
  // it.
  await watchMainThread();
  await measureWith(FEW);
  const [few, many]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    many.push(await measureWith(MANY));
    few.push(await measureWith(FEW));
  }
  vi.restoreAllMocks();
  // Takes the cheapest of the three rounds on each side, as other activity can only add work.
  const [base, own] = [few, many].map((costs) => Math.min(...costs));
  console.log(`a message: ${base?.toFixed(1)} → ${own?.toFixed(1)} ms`);
  report("a message that comes", Number(own) / Number(base), 1.1);
});
