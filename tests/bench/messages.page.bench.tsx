import "@/platform/testing/bridge";
import "@/style/index.css";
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

const said = (index: number): RawValues => ({
  ...{ id: idOf(index), index, gid: `m${index}`, cgid: "g", user: 1 + (index % 2) },
  ...{ type: "normal", contentType: index % 3 ? "plain" : "text", date: START + index * 100_000 },
  content: `${TEXTS[index % TEXTS.length]} ${index}`,
});

const wait = (time: number): Promise<unknown> =>
  new Promise((resolve) => setTimeout(resolve, time));

test("scrolling back through 2,000 messages", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
  list({ gid: "g", lastReadMessageIndex: COUNT, lastMessageInfo: said(COUNT) });
  chatMessagesStore.store(
    Array.from({ length: COUNT }, (_, place) => said(place + 1)),
    { putToDatabase: false },
  );
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { display: "flex", width: "700px", height: "500px" });
  const root = createRoot(page);
  root.render(<ChatMessages gid="g" />);
  await vi.waitFor(() => expect(page.querySelectorAll(ROWS).length).toBeGreaterThanOrEqual(PAGE));

  const long: number[] = [];
  const observer = new PerformanceObserver((tasks) => {
    long.push(...tasks.getEntries().map(({ duration }) => duration));
  });
  observer.observe({ type: "longtask" });
  await watchMainThread();
  /** Main-thread time for each page of messages. */
  const costs: number[] = [];
  while (chatMessagesListStore.getList("g").list[0] !== 1) {
    const [oldest = 0] = chatMessagesListStore.getList("g").list;
    const start = await readWork();
    void chatMessagesListStore.loadMoreList("g");
    // Looks for one row, since counting all takes longer with each page.
    while (!document.getElementById(`message-${idOf(oldest - 1)}`)) await wait(10);
    await wait(SETTLED);
    costs.push((await readWork()) - start);
  }
  expect(page.querySelectorAll(ROWS).length).toBe(COUNT);
  const [first, end] = [
    undisturbed(costs.slice(1, 1 + COMPARED)),
    undisturbed(costs.slice(-COMPARED)),
  ];
  console.log(`a page of messages: ${first.toFixed(1)} → ${end.toFixed(1)} ms`);
  console.log(`above 50 ms: ${long.map((time) => time.toFixed()).join(", ") || "nothing"}`);
  report("work for the last 20 messages against the first", end / first, 1.5);
  observer.disconnect();
  root.unmount();
  page.remove();
  await leave();
});
