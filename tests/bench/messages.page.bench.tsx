/*
 * Measures the work of going back through a chat of 2,000 messages. The first test loads page
 * after page through the list store and compares the cost of late pages with that of early ones.
 * The second turns the wheel until the first message is there, and does the same in a plain list
 * with the same texts. Both fill the stores with enterChat, draw with show and read the busy time
 * of the main thread, so waiting adds nothing to a result.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import ChatMessages from "@/views/chats/chat-messages";
import { readWork, watchMainThread } from "./main-thread";
import PlainList from "./plain-list";
import { report, undisturbed } from "./ratio";

setDebugLogLevel(0);

const COUNT = 2000;
const PAGE = 20;
/** Number of pages to compare at each end. */
const COMPARED = 16;
const ROWS = ".app-message-item[id]";
/** Milliseconds until delayed updates are done. */
const SETTLED = 200;
const START = new Date(2026, 2, 11, 9).getTime();
const TEXTS = [
  "同步延迟降到 172 ms，比 8.1 低了八成。",
  "The **cold start** is down to `0.8 s` on the old machines, see https://example.com/list.",
  "- one\n- two\n- three",
  "好的 :smile:",
];

const idOf = (index: number): number => 1000 + index;

/**
 * Everything follows from the index. Message 6 has id 1006, user 1, content type text and the
 * third sample, and is dated ten minutes after START. Kinds repeat after 3 messages and samples
 * after 4, so all 12 pairs occur.
 */
const said = (index: number): RawValues => ({
  ...{ id: idOf(index), index, gid: `m${index}`, cgid: "g", user: 1 + (index % 2) },
  ...{ type: "normal", contentType: index % 3 ? "plain" : "text", date: START + index * 100_000 },
  content: `${TEXTS[index % TEXTS.length]} ${index}`,
});

const wait = (time: number): Promise<unknown> =>
  new Promise((resolve) => setTimeout(resolve, time));

/**
 * The account has to be entered before the chat and its messages are put into the stores. Each
 * call needs a leave afterwards.
 */
async function enterChat(): Promise<void> {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
  list({ gid: "g", lastReadMessageIndex: COUNT, lastMessageInfo: said(COUNT) });
  chatMessagesStore.store(
    Array.from({ length: COUNT }, (_, place) => said(place + 1)),
    { putToDatabase: false },
  );
}

/** Draws a list of messages and waits for its first page. */
async function show(view: ReactNode, rows: string) {
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { display: "flex", width: "700px", height: "500px" });
  const root = createRoot(page);
  root.render(view);
  await vi.waitFor(() => expect(page.querySelectorAll(rows).length).toBeGreaterThanOrEqual(PAGE));
  const remove = () => {
    root.unmount();
    page.remove();
  };
  return { page, remove };
}

test("scrolling back through 2,000 messages", async () => {
  await enterChat();
  const { page, remove } = await show(<ChatMessages gid="g" />, ROWS);
  const long: number[] = [];
  // Registered only after the first page is drawn, so it collects the long tasks of loading
  // further pages.
  const observer = new PerformanceObserver((tasks) => {
    long.push(...tasks.getEntries().map(({ duration }) => duration));
  });
  observer.observe({ type: "longtask" });
  await watchMainThread();
  /** Main-thread time for each page of messages. */
  const costs: number[] = [];
  // The list holds message indexes with the oldest first, so a 1 in front means that the beginning
  // is reached.
  while (chatMessagesListStore.getList("g").list[0] !== 1) {
    // Read before loading, to know which row to expect: with 1981 in front, the loop below waits
    // for the row of message 1980, whose id is 2980.
    const [oldest = 0] = chatMessagesListStore.getList("g").list;
    const start = await readWork();
    void chatMessagesListStore.loadMoreList("g");
    // Looks for one row, since counting all takes longer with each page.
    while (!document.getElementById(`message-${idOf(oldest - 1)}`)) await wait(10);
    // Within the measured span, so that delayed updates count for the page that caused them.
    await wait(SETTLED);
    costs.push((await readWork()) - start);
  }
  // Older pages must add rows without taking away those already drawn.
  expect(page.querySelectorAll(ROWS).length).toBe(COUNT);
  // Leaves out the first loaded page and compares the 16 after it with the last 16.
  const [first, end] = [
    undisturbed(costs.slice(1, 1 + COMPARED)),
    undisturbed(costs.slice(-COMPARED)),
  ];
  console.log(`a page of messages: ${first.toFixed(1)} → ${end.toFixed(1)} ms`);
  console.log(`above 50 ms: ${long.map((time) => time.toFixed()).join(", ") || "nothing"}`);
  report("work for the last 20 messages against the first", end / first, 1.5);
  observer.disconnect();
  remove();
  await leave();
});

/** Main-thread time until somebody who turns the wheel has reached the first message. */
async function goBack(turn: () => void, first: string): Promise<number> {
  // Keeps the remaining work of the first drawing out of the measurement.
  await wait(SETTLED);
  const start = await readWork();
  while (!document.getElementById(first)) {
    turn();
    // Two frames per turn give the list time to handle the move and draw new rows before the next
    // turn.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  }
  return (await readWork()) - start;
}

/**
 * Pixels per turn, as much as the height of the box that show creates.
 */
const DISTANCE = 500;

test("going back through 2,000 messages beside a plain list", async () => {
  await watchMainThread();
  // The plain list gets the same 2,000 texts as the chat, but as bare strings.
  const messages = Array.from({ length: COUNT }, (_, place) => ({
    index: place + 1,
    text: `${said(place + 1).content}`,
  }));
  const [plain, own]: [number[], number[]] = [[], []];
  for (let round = 0; round < 5; round++) {
    const base = await show(<PlainList messages={messages} startPageSize={PAGE} />, "[id^=plain]");
    const box = base.page.firstElementChild;
    plain.push(await goBack(() => box?.scrollBy(0, -DISTANCE), "plain-1"));
    // Removed before the chat is drawn, so that only one of the two lists is in the document at a
    // time.
    base.remove();
    await enterChat();
    const { page, remove } = await show(<ChatMessages gid="g" />, ROWS);
    const scroller = page.querySelector(".app-chat-messages");
    // Browsers do not scroll for an event made by a script, so the list moves only if its own
    // wheel handler does it.
    const wheel = () => scroller?.dispatchEvent(new WheelEvent("wheel", { deltaY: -DISTANCE }));
    own.push(await goBack(wheel, `message-${idOf(1)}`));
    remove();
    await leave();
  }
  const [base, work] = [undisturbed(plain), undisturbed(own)];
  console.log(`2,000 messages: ${work.toFixed()} ms, in a plain list ${base.toFixed()} ms`);
  report("going back through 2,000 messages beside a plain list", work / base, 1.7);
});
