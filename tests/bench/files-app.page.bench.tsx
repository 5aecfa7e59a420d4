/** The list of all files, for accounts with few and with many of them. */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot } from "react-dom/client";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { db } from "@/core/db";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { messageTexts } from "@/core/im/message-texts";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import AppFiles from "@/views/exts/files";
import { report, timeOf, undisturbed } from "./ratio";

setDebugLogLevel(0);

const FEW = 200;
const MANY = 100_000;
/** The saved messages are newer than those that are downloaded later. */
const FIRST_ID = 1_000_000;
const ROUNDS = 8;
/** Milliseconds until reading has stopped. */
const SETTLED = 200;
/**
 * 100 pages of 50 make 5,000 messages for each measured download.
 */
const PAGES = 100;
const PAGE = 50;
const NAMES = ["contract.pdf", "photo.png", "notes.md", "setup.exe", "table.csv", "talk.mp3"];

/**
 * Builds the stored form of a message with a file. Ids divisible by 3 become images and the others
 * files, and name, size and date follow from the id, so that no two messages are equal.
 */
const carry = (id: number): RawValues => ({
  ...{ id, index: id, gid: `m${id}`, cgid: "g", unionId: `g@${id}`, user: 2, type: "normal" },
  ...{ contentType: id % 3 ? "file" : "image", date: 1_700_000_000_000 + id * 1000 },
  content: JSON.stringify({
    ...{ id, gid: crypto.randomUUID(), name: `${id} ${NAMES[id % NAMES.length]}`, size: 1000 + id },
    ...{ time: 1_700_000_000_000 + id * 1000, type: "application/octet-stream", send: true },
  }),
});

const wait = (time: number): Promise<unknown> =>
  new Promise((resolve) => setTimeout(resolve, time));

async function enterWith(count: number): Promise<void> {
  await enter();
  // Otherwise it would index the messages meanwhile.
  messageTexts.close();
  list({ gid: "g" });
  // Writes in batches of 5,000: 200 messages need a single batch of 200, and 100,000 need 20. The
  // ids run from FIRST_ID + 1 to FIRST_ID + count.
  for (let start = 1; start <= count; start += 5000) {
    const size = Math.min(5000, count - start + 1);
    await db.messages?.bulkPut(
      Array.from({ length: size }, (_, place) => carry(FIRST_ID + start + place)),
    );
  }
}

interface Page {
  readonly element: HTMLElement;
  close(): void;
}

function open(): Page {
  const element = document.body.appendChild(document.createElement("div"));
  // A fixed size keeps the visible part of the list the same for few and for many files.
  Object.assign(element.style, { width: "900px", height: "650px" });
  const root = createRoot(element);
  root.render(<AppFiles app={{}} />);
  return {
    element,
    close: () => {
      root.unmount();
      element.remove();
    },
  };
}

/** Waits for an element without delaying others. */
async function find(page: Page, isThere: (element: HTMLElement) => boolean): Promise<void> {
  // The pause between checks leaves the thread to the list that is being waited for.
  while (!isThere(page.element)) await wait(1);
}

/**
 * The spaces on both sides keep the number from matching inside a longer one.
 */
const hasCount = ({ textContent }: HTMLElement) => textContent.includes(` ${MANY} `);
const hasRows = (element: HTMLElement) => element.querySelector("[data-file]") !== null;

/** Saves a page of a history as a download does. Every tenth message has a file. */
async function savePage(last: number): Promise<void> {
  const messages = Array.from({ length: PAGE }, (_, place) => {
    // Ids descend from the given one, as a history is loaded backwards. From 1,000,000 the page
    // reaches down to 999,951, and 5 of its 50 messages carry a file.
    const id = last - place;
    return id % 10 ? { ...carry(id), contentType: "plain", content: `Message ${id}` } : carry(id);
  });
  const stored = chatMessagesStore.store(messages, { skipChatFilter: true }) ?? [];
  chatMessagesStore.forgetUnused(stored.map(({ id }) => id));
  // Yields between pages, so that an open list can react to each of them. Without this, its work
  // would be put off until the measured loop had ended.
  await wait(0);
}

async function timeFirstRows(): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now();
    const page = open();
    await find(page, hasRows);
    times.push(performance.now() - start);
    page.close();
    // Reading that goes on after the first rows would otherwise run into the next round.
    await wait(SETTLED);
  }
  return undisturbed(times);
}

beforeAll(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
});
afterEach(leave);

test("the first of 100,000 files are shown immediately, and counting them doesn't block the window", async () => {
  await enterWith(FEW);
  // The first call only warms up the code, and the second provides the value for few files.
  await timeFirstRows();
  const few = await timeFirstRows();
  await leave();
  await enterWith(MANY);
  const many = await timeFirstRows();

  const rounds: { counting: number; filtering: number; longest: number }[] = [];
  for (let round = 0; round < 3; round++) {
    // Starts with a zero, because Math.max of an empty list would be -Infinity when no long task
    // is seen.
    const long = [0];
    const observer = new PerformanceObserver((tasks) => {
      long.push(...tasks.getEntries().map(({ duration }) => duration));
    });
    observer.observe({ type: "longtask" });
    const page = open();
    const counting = await timeOf(() => find(page, hasCount));
    // Choosing the second tab narrows the list, so the total of 100,000 disappears once the filter
    // has taken effect.
    page.element.querySelectorAll<HTMLElement>("[role=tab]")[1]?.click();
    const filtering = await timeOf(() => find(page, (element) => !hasCount(element)));
    observer.disconnect();
    page.close();
    rounds.push({ counting, filtering, longest: Math.max(...long) });
  }
  // Takes the least of the three rounds for each measure separately. A pause therefore fails the
  // test only if every round had one, and a single disturbance doesn't.
  const least = (name: keyof (typeof rounds)[number]) =>
    Math.min(...rounds.map((round) => round[name]));
  console.log(`first rows: ${few.toFixed()} → ${many.toFixed()} ms`);
  console.log(`counted after ${least("counting").toFixed()} ms`);
  console.log(`filtered after ${least("filtering").toFixed()} ms`);
  report("first rows of 100,000 files against 200", many / few, 1.5);
  // Zero stands for all tasks below 50 ms.
  expect(least("longest"), "the longest pause").toBe(0);
}, 300_000);

test("the open list doesn't slow down the download of a history", async () => {
  await enterWith(MANY);
  // Goes on falling across all downloads, so each one saves new messages. 16 downloads of 5,000
  // end at 920,000, still well above zero and below the ids saved at the start.
  let last = FIRST_ID;
  const download = () =>
    timeOf(async () => {
      for (let count = 0; count < PAGES; count++, last -= PAGE) await savePage(last);
      // Messages may still be waiting to be written after the loop, and the flush brings that work
      // into the measured time.
      await chatMessagesStore.unsaved.flush();
    });
  const alone: number[] = [];
  const beside: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    alone.push(await download());
    const page = open();
    // Waits for the text with the total number of files, so the first counting is over before the
    // download beside the list begins.
    await find(page, ({ textContent }) => /共 \d+ 个文件/.test(textContent));
    await wait(SETTLED);
    beside.push(await download());
    page.close();
    await wait(SETTLED);
  }
  const [without, together] = [undisturbed(alone), undisturbed(beside)];
  console.log(`${PAGES * PAGE} messages: ${without.toFixed()} → ${together.toFixed()} ms`);
  report("saving a history with the list open", together / without, 1.1);
}, 300_000);
