/** Windows that show files, opened from the main window. */
import { copyFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { logInAs, openMainWindow } from "@tests/e2e/harness/main-window";
import type { CDPSession, Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { buildBarePage, copyScripts } from "./bare-page";
import { report, undisturbed } from "./ratio";

/** Each opens a window, closes it once it is drawn, and returns the milliseconds until then. */
interface Openings {
  empty(): Promise<number>;
  picture(): Promise<number>;
  map(xml: string): Promise<number>;
}

declare global {
  // Lives on the main window, so that each test can call it in a short evaluate without sending
  // the functions again.
  var openings: Openings;
}

const ROUNDS = 15;

let server: DevServer;
let application: Application;
let main: Page;
let session: CDPSession;

beforeAll(async () => {
  server = await startDevServer();
  application = await startApplication();
  main = await openMainWindow(application);
  const scripts = copyScripts(application);
  // The bare page gets the stylesheet of the gallery under its own name, so the empty window is
  // compared with the same styles at hand.
  writeFileSync(join(scripts, "bare.js"), await buildBarePage());
  copyFileSync(join(scripts, "gallery.css"), join(scripts, "bare.css"));
  // A part that was requested meanwhile is missing.
  const started = await main.evaluate(() => performance.timeOrigin);
  await main.evaluate(() => void setTimeout(() => shellAPI.currentWindow.reload()));
  // The old document would satisfy any later wait at once, so a new time origin has to be seen
  // first.
  await main.waitForFunction((last) => performance.timeOrigin !== last, started, { polling: 50 });
  await openMainWindow(application);
  // With a debugger attached, logging takes longer than the work itself.
  await main.evaluate(() => Reflect.get(window, "$setDebugLogLevel").call(null, 2));
  await logInAs(main, server);
  await main.locator(".app-menu-chat-item").first().waitFor();
  session = await main.context().newCDPSession(main);
  await main.evaluate(() => {
    const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
    const run = (name: string, argument: unknown): Promise<Window> =>
      Reflect.apply($executeCommand, null, [name, argument]);
    // Measures from the request until the selector matches in the child and one more frame has
    // begun. The polling every 2 ms limits the precision. A null window is an error here, as there
    // would be nothing to wait for.
    const time = async (open: () => Promise<Window | null>, selector: string) => {
      const start = performance.now();
      const child = await open();
      if (!child) throw new Error("The window didn't open.");
      while (!child.document.querySelector(selector)) await wait(2);
      await new Promise((resolve) => child.requestAnimationFrame(resolve));
      const taken = performance.now() - start;
      // Its answer would come to a page that has gone.
      void child.shellAPI.currentWindow.destroy();
      // The next opening must not overlap with this one. The child has to be closed and also gone
      // from the main window's own list, and neither wait counts in the time taken.
      while (!child.closed || window.$getAllChildWindow?.().length) await wait(10);
      return taken;
    };
    // Cuts off the query and the hash, so "index.html?a=1#b" becomes "index.html" and can take a
    // query of its own.
    const [file = ""] = location.href.split(/[?#]/, 1);
    const openBare = async () => window.open(`${file}?ENTRY=bare&WIN_NAME=bare`, "_blank", "popup");
    const picture = "media/img/logo.png";
    window.openings = {
      empty: () => time(openBare, "#account"),
      // The picture element alone isn't enough, since it carries the class "loading" until the
      // image is there.
      picture: () => time(() => run("viewMedia", picture), ".image-viewer-picture:not(.loading)"),
      // A path among the lines shows that the map has been laid out and not just its container
      // created.
      map: (xml) =>
        time(
          () => run("openMindMapWindow", { fileName: "a.mm", fileExt: "mm", fileContent: xml }),
          ".map-container .lines path",
        ),
    };
  });
});
afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

type Opening = () => Promise<number>;

async function compareOpenings(name: string, baseline: Opening, subject: Opening, atMost: number) {
  const base: number[] = [];
  const own: number[] = [];
  // Runs 16 rounds and drops round 0. Baseline and subject alternate, so a slow phase of the
  // machine affects both lists.
  for (let round = 0; round <= ROUNDS; round++) {
    const times = [await baseline(), await subject()] as const;
    if (round === 0) continue;
    base.push(times[0]);
    own.push(times[1]);
  }
  report(name, undisturbed(own) / undisturbed(base), atMost);
}

test("a picture in its window", () =>
  compareOpenings(
    "a picture's window beside an empty one",
    () => main.evaluate(() => openings.empty()),
    () => main.evaluate(() => openings.picture()),
    1.5,
  ));

/**
 * Builds a root with equal branches. For 100 branches with 99 leaves each, that is 9,900 leaves
 * and 100 branches, or 10,000 topics below the root.
 */
const createMap = (branches: number, leaves: number): string => {
  const leaf = '<node TEXT="leaf"/>'.repeat(leaves);
  return `<map><node TEXT="root">${`<node TEXT="branch">${leaf}</node>`.repeat(branches)}</node></map>`;
};

test("a mind map of 10,000 topics", () =>
  compareOpenings(
    "a map of 10,000 topics beside its first level",
    () => main.evaluate((xml) => openings.map(xml), createMap(100, 0)),
    () => main.evaluate((xml) => openings.map(xml), createMap(100, 99)),
    2,
  ));

test("a mind map of 3,000 branches", () =>
  compareOpenings(
    "a map of 3,000 branches beside one of 100",
    () => main.evaluate((xml) => openings.map(xml), createMap(100, 0)),
    () => main.evaluate((xml) => openings.map(xml), createMap(3000, 0)),
    2,
  ));

async function readMemory(): Promise<number> {
  // Garbage is collected first, so that the number shows what is still referenced and not what
  // merely awaits collection.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  return usedSize;
}

test("50 windows, opened and closed", async () => {
  // The first window may load things that are kept for good. They belong to the starting value,
  // and the bound then catches what each further window leaves behind.
  await main.evaluate(() => openings.picture());
  const before = await readMemory();
  for (let window = 0; window < 50; window++) await main.evaluate(() => openings.picture());
  report("memory after 50 windows beside that after one", (await readMemory()) / before, 1.1);
});
