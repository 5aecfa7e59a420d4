/** The chats page in a real window, with the largest company. */
import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { type DevServer, startDevServer } from "@dev-server/server";
import { findBrowser } from "@host/engine/program";
import { startClient, stopClients } from "@tests/e2e/harness/client";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { medianOf, report } from "./ratio";
import { addClocks, press, ROUNDS, typeLetters } from "./typing";

/**
 * About 16.7 ms, the time of one frame at 60 Hz. Differences are divided by it to report them in
 * frames.
 */
const FRAME = 1000 / 60;
/** Milliseconds from the key press until the editor sends the message. */
const SEND_DELAY = 10;
const VISITED = 50;

let server: DevServer;
let page: Page;
/** A page with only a text field, as baseline. */
let bare: Page;
let browser: Browser;

beforeAll(async () => {
  server = await startDevServer({ port: 0, people: 50_000, chats: 5000, messages: 1_000_000 });
  ({ page } = await startClient(server, "mia", { isQuiet: true }));
  await page.locator(".app-message-bubble").first().waitFor();
  await page.evaluate(addClocks);
  browser = await chromium.launch({
    executablePath: findBrowser(),
  });
  bare = await browser.newPage();
  // The bare page gets an editable field like the chat's and an empty list, but none of the app's
  // code.
  await bare.setContent("<div id=list></div><div id=field contenteditable></div>");
  await bare.evaluate(addClocks);
  await bare.focus("#field");
});
afterAll(async () => {
  await browser.close();
  await stopClients();
  await server.stop();
});

/**
 * Chats can remain in the document while hidden, so the selectors below are limited to the one on
 * display.
 */
const OPEN = ".app-chat:not(.hidden)";
const FIELD = `${OPEN} .app-chat-sendbox-editor`;

/** Clicks the rows of the next ten chats. Returns the milliseconds until each shows its messages. */
const openChats = (first: number): Promise<number[]> =>
  page.evaluate(async (start) => {
    const list = document.getElementById("appChatsMenuList");
    const rows = () => [...(list?.querySelectorAll<HTMLElement>(".app-menu-chat-item") ?? [])];
    const rest = (pause: number) => new Promise((resolve) => setTimeout(resolve, pause));
    const found: number[] = [];
    while (found.length < 10) {
      // The number of times found so far is also the offset of the next row: starting at 20, with
      // three found, it takes row 23. A row that isn't loaded yet is tried again after scrolling.
      const row = rows()[start + found.length];
      if (!row) {
        // The list loads more rows when it is scrolled to its end.
        list?.querySelector(".app-chats-menu-end")?.scrollIntoView();
        await rest(20);
        continue;
      }
      const clicked = performance.now();
      row.click();
      // The view's ID has underscores in place of the ampersands, so the gid 1&2 leads to
      // chat-view-1_2.
      const id = `chat-view-${row.dataset.gid?.replaceAll("&", "_")}`;
      // Gives control back between two looks, as the page could not draw the chat while a loop
      // held its thread.
      while (!document.getElementById(id)?.querySelector(".app-message-bubble")) await rest(0);
      found.push((await whenDrawn()) - clicked);
      // Lets the work that follows the opening end before the next click is timed.
      await rest(200);
    }
    return found;
  }, first);

async function collectGarbage(): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send("HeapProfiler.collectGarbage");
  await session.detach();
}

test("from a click to the chat's newest messages", async () => {
  const times: number[] = [];
  while (times.length < VISITED) {
    // Continues where the last call stopped: the first rows are 0, 10, 20, 30 and 40, so no chat
    // is opened twice as long as the list keeps its order.
    times.push(...(await openChats(times.length)));
    // The browser does this between chats that are opened in the course of a day.
    await collectGarbage();
  }
  console.log(`the slowest of ${times.length} chats: ${Math.max(...times).toFixed()} ms`);
  report("milliseconds from the click to a chat's messages", medianOf(times), 100);
});

/** Private memory of the browser's largest page, in MB. */
async function readMemory(browserOf: Browser | null): Promise<number> {
  const session = await browserOf?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send("SystemInfo.getProcessInfo")) ?? {};
  const pages = processInfo.filter(({ type }) => type === "renderer");
  const sizes = pages.map(({ id }) => {
    // This file exists on Linux only and gives kilobytes: 204,800 there become 200 MB. If the line
    // isn't found, the size is NaN, and so is the maximum.
    const facts = readFileSync(`/proc/${id}/smaps_rollup`, "utf8");
    return Number(/^Private_Dirty: +(\d+)/m.exec(facts)?.[1]) / 1024;
  });
  return Math.max(...sizes);
}

// Relies on the test before it, which has opened the chats in this same page. Run alone, it would
// measure a page with hardly any chats visited.
test("memory after many visited chats", async () => {
  // Garbage that is merely waiting for collection would otherwise count as memory held by the
  // chats.
  await collectGarbage();
  const own = await readMemory(page.context().browser());
  const empty = await readMemory(browser);
  console.log(`${own.toFixed()} MB, an empty page ${empty.toFixed()} MB`);
  report(`MB for ${VISITED} visited chats beyond an empty page`, own - empty, 125);
});

test("typed letters and sent messages appear in the next frame", async () => {
  await page.locator(FIELD).click();
  const own = await typeLetters(page, FIELD);
  const simple = await typeLetters(bare, "#field");
  console.log(`a letter: ${own.toFixed(1)} ms, in a bare field ${simple.toFixed(1)} ms`);
  // The bare field's time is taken off first, so what the browser itself needs for a letter
  // doesn't count: 20 ms against 10 ms give 0.6 frames.
  report("frames that a letter needs beyond a bare field's", (own - simple) / FRAME, 1);

  const cgid = await page.locator(".app-menu-chat-item.active").getAttribute("data-gid");
  // A locator is looked up again at each use, so this one later finds the message that is the
  // newest by then.
  const shown = page.locator(`${OPEN} .app-message-bubble`).last();
  const last = await shown.textContent();
  server.actions.startNoise({ account: "mia", messages: 100, cgid: cgid ?? "" });
  const disturbed = await typeLetters(page, FIELD);
  server.actions.stopNoise();
  // Makes sure that the noise reached the open chat. Without new messages, undisturbed typing
  // would pass for a good result.
  expect(await shown.textContent()).not.toBe(last);
  report("frames that a letter waits for 100 messages a second", (disturbed - own) / FRAME, 1);

  const sent: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.keyboard.type("Hello");
    // Pauses keep the work for the typed text apart from the sending, and the sending apart from
    // the next round.
    await sleep(100);
    // Watches the message list instead of the field and takes off the editor's fixed delay: 35 ms
    // until the message shows count as 25.
    sent.push((await press(page, "Enter", `${OPEN} .app-message-list`)) - SEND_DELAY);
    await sleep(100);
  }
  console.log(`a message: ${medianOf(sent).toFixed(1)} ms`);
  report(
    "frames that a message needs beyond a letter in a bare field",
    (medianOf(sent) - simple) / FRAME,
    1,
  );
});

/** Milliseconds that the server takes for each chat. */
const ANSWER = 60;

/** Has the newest messages of the open chat chosen, and the chats that they go to. */
async function prepareForwarding(messages: number, chats: number): Promise<void> {
  await page.locator(`${OPEN} .app-message-bubble`).last().click({ button: "right" });
  await page.getByRole("menuitem").last().waitFor();
  await page.locator(".contextmenu .mdi-checkbox-multiple-marked-circle-outline").click();
  await page.evaluate(async (count) => {
    const findAll = (selector: string) =>
      document.querySelectorAll<HTMLElement>(`.app-chat:not(.hidden) ${selector}`);
    const offered = () => [...findAll(".app-message-bubble[aria-checked=false]")];
    // Loads older messages until enough unticked ones are there, waiting for a drawing after each
    // click so that the next look sees the result.
    while (offered().length < count) {
      findAll(".app-message-list-load > a")[0]?.click();
      await whenDrawn();
    }
    // The menu has already ticked the newest message, so for 50 messages the last 49 unticked ones
    // are clicked. The count must be at least 2, because with 1 the slice would start at 0 and
    // take them all.
    for (const bubble of offered().slice(1 - count)) bubble.click();
  }, messages);
  // Waits until the page itself shows the full count, so that forwarding doesn't start with a part
  // of the selection.
  await page.getByRole("status").getByText(`(${messages})`).waitFor();
  await page.locator(".app-chat-selection-buttons > .btn").first().click();
  const options = page.locator(".app-chats-option-list > [role=checkbox]");
  // The options are ready once the last one needed is there, as the clicks go through them from
  // the first.
  await options.nth(chats - 1).waitFor();
  for (let place = 0; place < chats; place++) await options.nth(place).click();
}

test("typing while 20 chats receive 50 messages", async () => {
  await page.locator(FIELD).click();
  const rest = await typeLetters(page, FIELD);
  // Slow answers stretch the forwarding, so that it is still going on while letters are typed. The
  // returned function is called at the end of the test.
  const slow = server.control.rules.add({ on: "messagesend", do: "delay", milliseconds: ANSWER });
  await prepareForwarding(50, 20);
  await page.locator(".app-dialog-action-buttons .primary").click();
  // Typing has to wait until the focus is back in the editor, or the first letters would go
  // elsewhere.
  await page.waitForFunction((selector) => document.activeElement?.matches(selector), FIELD);
  const busy = await typeLetters(page, FIELD);
  // Read right after the typing, so the printed number tells how many requests had arrived by
  // then.
  const { length: served } = server.control.arrived("messagesend");
  slow();
  console.log(`a letter: ${rest.toFixed(1)} ms, for ${served} chats ${busy.toFixed(1)} ms`);
  report("typing while messages are forwarded against typing at rest", busy / rest, 1.2);
});
