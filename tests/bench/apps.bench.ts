/** Apps that are open while the user writes in a chat. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { waitFor } from "@tests/e2e/harness/application";
import { startClient, stopClients } from "@tests/e2e/harness/client";
import { openChat } from "@tests/e2e/harness/main-window";
import type { CDPSession, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { medianOf, report } from "./ratio";
import { addClocks, typeLetters } from "./typing";

const APP = "company-board";
const OPEN = 10;
const ROUNDS = 3;
const FIELD = ".app-chat:not(.hidden) .app-chat-sendbox-editor";

let server: DevServer;
let page: Page;
let session: CDPSession;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  ({ page } = await startClient(server, "mia", { isQuiet: true }));
  await page.evaluate(addClocks);
  session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

/** Runs in an app's page: hundreds of elements that change with each frame. */
const MOVE = `
  document.body.innerHTML = "<p>".repeat(500);
  const lines = document.querySelectorAll("p");
  window.moves = 0;
  (function move() {
    window.moves++;
    for (const line of lines) line.textContent = String(Math.random());
    requestAnimationFrame(move);
  })();`;

/** Runs the script in an opened app. Returns false until its page has loaded. */
async function moveApp([id = "", script = ""]: readonly string[]): Promise<boolean> {
  const view = globalThis.ExtsRuntime?.getOpenedApp?.(id)?.webview;
  if (!view?.getURL().startsWith("http") || view.isLoading()) return false;
  await view.executeJavaScript(script);
  return true;
}

/** Opens several pages of an app, which all move. */
async function openApps(): Promise<void> {
  const isOffered = () => page.evaluate((app) => Boolean(ExtsRuntime?.exts.getExt(app)), APP);
  await waitFor("the app", isOffered);
  for (let index = 0; index < OPEN; index++) {
    const id = `${APP}@${index}`;
    await page.evaluate((one) => {
      location.hash = `#/exts/app/${one}`;
    }, id);
    // The methods of a page throw errors until it is attached.
    await waitFor(id, () => page.evaluate(moveApp, [id, MOVE]).catch(() => false));
  }
}

async function closeApps(): Promise<void> {
  await page.evaluate(() => {
    for (const button of document.querySelectorAll<HTMLElement>(".app-exts-tab > button")) {
      button.click();
    }
  });
  await expect.poll(() => page.locator(".app-exts-tab > button").count()).toBe(0);
}

/** Milliseconds that the window's main thread has worked, without waiting for other programs. */
async function readWork(): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
}

async function type(): Promise<number> {
  await openChat(page, "1&2");
  const before = await readWork();
  await typeLetters(page, FIELD);
  return (await readWork()) - before;
}

const countMoves = (): Promise<unknown[]> =>
  Promise.all(
    page
      .frames()
      .slice(1)
      .map((frame) => frame.evaluate(() => Reflect.get(window, "moves"))),
  );

test("hidden apps with animations don't slow down typing", async () => {
  const beside: number[] = [];
  const alone: number[] = [];
  // The first letters take longer.
  await type();
  for (let round = 0; round < ROUNDS; round++) {
    await openApps();
    await openChat(page, "1&2");
    const moves = await countMoves();
    beside.push(await type());
    // Otherwise, the apps would take the processor from all other programs.
    expect(await countMoves()).toEqual(moves);
    await closeApps();
    alone.push(await type());
  }
  report("typing beside ten hidden apps that move", medianOf(beside) / medianOf(alone), 1.1);
});
