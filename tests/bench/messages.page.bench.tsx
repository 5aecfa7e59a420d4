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
import { report } from "./ratio";

setDebugLogLevel(0);

const COUNT = 2000;
const PAGE = 20;
const START = new Date(2026, 2, 11, 9).getTime();
const TEXTS = [
  "同步延迟降到 172 ms，比 8.1 低了八成。",
  "The **cold start** is down to `0.8 s` on the old machines, see https://example.com/list.",
  "- one\n- two\n- three",
  "好的 :smile:",
];

const said = (index: number): RawValues => ({
  ...{ id: 1000 + index, index, gid: `m${index}`, cgid: "g", user: 1 + (index % 2) },
  ...{ type: "normal", contentType: index % 3 ? "plain" : "text", date: START + index * 100_000 },
  content: `${TEXTS[index % TEXTS.length]} ${index}`,
});

const nextFrame = (): Promise<number> => new Promise(requestAnimationFrame);

const medianOf = (times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

test("going back through 2,000 messages", async () => {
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
  const countRows = () => page.querySelectorAll(".app-message-item[id]").length;
  await vi.waitFor(() => expect(countRows()).toBeGreaterThanOrEqual(PAGE));

  /** The longest pause between two frames, for each page of messages. */
  const pauses: number[] = [];
  while (countRows() < COUNT) {
    const before = countRows();
    let [last, longest, rest] = [await nextFrame(), 0, 8];
    void chatMessagesListStore.loadMoreList("g");
    while (rest > 0) {
      const now = await nextFrame();
      longest = Math.max(longest, now - last);
      last = now;
      if (countRows() > before) rest--;
    }
    pauses.push(longest);
  }
  const [first, end] = [pauses.slice(1, 11), pauses.slice(-10)];
  console.log(`longest pause ${Math.max(...pauses.slice(1)).toFixed(0)} ms`);
  report("pause for the last 20 messages against the first", medianOf(end) / medianOf(first), 1.5);
  root.unmount();
  page.remove();
  await leave();
});
