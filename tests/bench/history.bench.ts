/** The history window beside a window that shows a line of text, in companies with few and many chats. */

import { type DevServer, startDevServer } from "@dev-server/server";
import { waitFor } from "@tests/e2e/harness/application";
import { startClient, stopClients } from "@tests/e2e/harness/client";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import type { MethodParams, ServerMethod } from "@/core/server/server-methods";
import { report, undisturbed } from "./ratio";

/**
 * Functions that are passed to page.evaluate run in the client's page and reach these objects as
 * globals. The declarations give them their types and import nothing at run time.
 */
declare global {
  var $executeCommand: typeof import("@/core/commander").executeCommand;
  var $socket: typeof import("@/core/server/app-socket").socket;
  var $chatMessagesStore: typeof import("@/core/im/chat-messages-store").chatMessagesStore;
}

interface Company {
  readonly server: DevServer;
  readonly page: Page;
  readonly cgid: string;
}

const ROUNDS = 12;

let small: Company;
let large: Company;

async function open(options: Parameters<typeof startDevServer>[0]): Promise<Company> {
  // Port 0 lets the system choose a free port, so the two companies' servers can run side by side.
  const server = await startDevServer({ port: 0, ...options });
  const { page } = await startClient(server, "mia", { isQuiet: true });
  // A visible message shows that the client has finished its start, which would otherwise fall
  // into the first measurement.
  await page.locator(".app-message-bubble").first().waitFor();
  return { server, page, cgid: server.actions.chatNamed("客户端研发组") };
}

// The companies differ in one option each: many messages in the small one, many chats in the large
// one.
beforeAll(async () => {
  small = await open({ messages: 60_000 });
  large = await open({ chats: 5000 });
}, 240_000);
afterAll(async () => {
  await stopClients();
  // A company is undefined if beforeAll failed before it was assigned, hence the optional call.
  for (const company of [small, large]) await company?.server.stop();
});

/** Milliseconds from the command to the content of its window. */
async function timeWindow({ page }: Company, run: () => unknown, content: string, argument = "") {
  const time = await page.evaluate(
    async ([source, selector, given]) => {
      const start = performance.now();
      // A function can't be sent to the page, so its source is sent and compiled there. It may
      // therefore use its argument and the page's globals, but no variable from this file.
      new Function("given", `return (${source})(given)`)(given);
      const isDrawn = () =>
        window.$getAllChildWindow?.().some((child) => child.document?.querySelector(selector));
      // The check runs about every 4 ms, so a time can be too long by roughly that much, for all
      // kinds of windows alike.
      while (!isDrawn()) await new Promise((resolve) => setTimeout(resolve, 4));
      return performance.now() - start;
    },
    [String(run), content, argument] as const,
  );
  await page.evaluate(() => {
    for (const child of window.$getAllChildWindow?.() ?? []) child.close();
  });
  // The next measurement searches all child windows. If one were still open, its old content would
  // match at once and give a time near zero.
  await waitFor("the end of the window", () =>
    page.evaluate(() => window.$getAllChildWindow?.().length === 0),
  );
  return time;
}

const openHistory = (company: Company) =>
  timeWindow(
    company,
    ((cgid: string) => $executeCommand("showChatsHistoryWindow", cgid)) as () => unknown,
    ".app-message-bubble",
    company.cgid,
  );

test("the newest page opens quickly, with few and many chats", async () => {
  const times = { text: [] as number[], few: [] as number[], many: [] as number[] };
  const openText = () => $executeCommand("openTextEditor", { type: "text", text: "Hello" });
  // The three kinds take turns within a round, so a change in the machine's speed affects all of
  // them and not just one.
  for (let round = 0; round < ROUNDS; round++) {
    times.text.push(await timeWindow(small, openText, ".app-plain-text"));
    times.few.push(await openHistory(small));
    times.many.push(await openHistory(large));
  }
  const [text, few, many] = [times.text, times.few, times.many].map(undisturbed);
  console.log(`${text?.toFixed()}, ${few?.toFixed()} and ${many?.toFixed()} ms`);
  // The two limits have different bases: the first compares two windows of the small company, the
  // second compares the same window in both companies. With 100 ms for the text and 140 ms for few
  // chats, the first ratio is 1.4 and within its limit of 1.5.
  report("the history window beside one with a line of text", Number(few) / Number(text), 1.5);
  report("the history window with 5,000 chats", Number(many) / Number(few), 1.2);
}, 240_000);

async function readHeap(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send("HeapProfiler.enable");
  // Garbage is collected first, so the number counts objects that are still reachable and not
  // those that merely wait for removal.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  await session.detach();
  return usedSize / 1e6;
}

test("a window that was opened twenty times uses no memory", async () => {
  const open = async (times: number) => {
    for (let round = 0; round < times; round++) await openHistory(small);
    return readHeap(small.page);
  };
  // The entries are evaluated in order. The first ten windows fill caches and set the base, and
  // twenty more follow before the second reading. A base of 100 MB may grow to 105 MB.
  const [before, after] = [await open(10), await open(20)];
  console.log(`${before.toFixed(1)} → ${after.toFixed(1)} MB`);
  report("the main window's memory", after / before, 1.05);
}, 120_000);

/** Fetches all pages of a chat and writes their rows into a table like the client's. */
async function downloadBare([cgid, pageSize]: readonly [string, number]): Promise<number> {
  const start = performance.now();
  const opening = indexedDB.open(`bare-${cgid}`, 1);
  // The database is new, so this event comes before the success event, and the table exists once
  // the wait below ends. Its indexes matter, because each of them adds work to every write.
  opening.onupgradeneeded = () => {
    const table = opening.result.createObjectStore("messages", { keyPath: "id" });
    for (const name of ["gid", "cgid", "user", "type", "contentType", "date", "unionId"]) {
      table.createIndex(name, name);
    }
  };
  await new Promise((resolve) => {
    opening.onsuccess = resolve;
  });
  const ask = <Method extends ServerMethod>(method: Method, ...params: MethodParams<Method>) =>
    $socket.sendAndListen({ method, params }) as Promise<never[]>;
  // The download runs from the newest message to the oldest, and the largest safe integer stands
  // above any id.
  let from = Number.MAX_SAFE_INTEGER;
  for (;;) {
    const ids = await ask("messageSync", cgid, from, true, pageSize, true);
    const rows: { index: number }[] = await ask("messageGetList", cgid, ids);
    const writing = opening.result.transaction("messages", "readwrite");
    for (const row of rows) {
      writing.objectStore("messages").put({ ...row, unionId: `${cgid}@${row.index}` });
    }
    // Waiting for the transaction puts the writing into the measured time, not just the requests
    // for it.
    await new Promise((resolve) => {
      writing.oncomplete = resolve;
    });
    // A page that isn't full is the last one. If the messages fill the last page exactly, one more
    // request returns no ids, and the loop ends here before the minimum of an empty list is taken.
    if (ids.length < pageSize) return performance.now() - start;
    // The next page starts below the smallest id of this one: ids 801 to 1000 give 800.
    from = Math.min(...ids) - 1;
  }
}

async function download([cgid, pageSize]: readonly [string, number]): Promise<number> {
  const start = performance.now();
  await $executeCommand("fetchChatsHistory", { chats: cgid, recPerPage: pageSize });
  // The bare client waits for its writes, so the clock here also runs until the unsaved messages
  // are flushed.
  await $chatMessagesStore.unsaved.flush();
  return performance.now() - start;
}

test("a whole history is downloaded", async () => {
  const { page, cgid } = small;
  // Both downloads get the same chat and the same page size of 200, so they ask for equal
  // portions.
  const chat = [cgid, 200] as const;
  const bare = await page.evaluate(downloadBare, chat);
  const own = await page.evaluate(download, chat);
  console.log(`${bare.toFixed()} → ${own.toFixed()} ms`);
  report("a download beside a bare client", own / bare, 2);
}, 120_000);
