/** Login in a real window with few and with thousands of chats. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { openMainWindow } from "@tests/e2e/harness/main-window";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { medianOf, report, undisturbed } from "./ratio";

/**
 * Rounds that count. With the two logins before them, the test logs in 16 times and watches each
 * login for at least 3 seconds.
 */
const ROUNDS = 7;
/** Milliseconds until the whole chat list is processed. */
const WATCHED = 3000;

interface Login {
  /** Milliseconds until the chat list is visible. */
  readonly shown: number;
  /** Duration of the longest main-thread task in milliseconds. */
  readonly longest: number;
}

/**
 * The order matters: the first server has 50 chats, the second 5,000. Both have the same 5,000
 * people, so the chats are the only difference.
 */
let servers: readonly [few: DevServer, many: DevServer];
let application: Application;
let page: Page;

beforeAll(async () => {
  const start = (chats: number) => startDevServer({ port: 0, people: 5000, chats });
  servers = await Promise.all([start(50), start(5000)]);
  application = await startApplication();
  page = await openMainWindow(application);
});
afterAll(async () => {
  await application.stop();
  for (const server of servers) await server.stop();
});

/**
 * Expects a loaded window without a user and leaves one behind, so that calls can follow each
 * other. It replaces the shared page, so two logins must not overlap.
 */
async function logIn({ address }: DevServer): Promise<Login> {
  // With a debugger attached, logging takes longer than the work itself.
  await page.evaluate(() => Reflect.get(window, "$setDebugLogLevel")(2));
  const login = await page.evaluate(
    async ([server, watched]) => {
      // This function runs in the page and cannot see the constants of this module, so the address
      // and the watching time come in as arguments.
      const tasks: number[] = [];
      const observer = new PerformanceObserver((list) =>
        tasks.push(...list.getEntries().map(({ duration }) => duration)),
      );
      observer.observe({ type: "longtask" });
      const start = performance.now();
      const { login } = Reflect.get(window, "$server");
      // Not awaited, because the loop below has to look for the list while the login is still
      // running.
      void login({ server, account: "mia", authKey: "tavrix" });
      // A missing element and one without height both keep the loop going. It looks once per
      // frame, so the result is no finer than that.
      while (!document.querySelector<HTMLElement>(".app-menu-chat-item")?.offsetHeight) {
        await new Promise(requestAnimationFrame);
      }
      // Taken before the longer wait, which only serves to catch tasks that follow the first
      // drawing.
      const shown = performance.now() - start;
      await new Promise((resolve) => setTimeout(resolve, watched));
      observer.disconnect();
      // The browser reports only tasks of 50 ms or more. The 0 keeps the result finite when there
      // were none.
      return { shown, longest: Math.max(0, ...tasks) };
    },
    [address, WATCHED] as const,
  );
  await page.evaluate(() => Reflect.get(window, "$server").logout());
  // Each login is measured in a newly loaded window.
  await Promise.all([page.waitForEvent("load"), page.reload()]);
  page = await openMainWindow(application);
  return login;
}

test("a login with 5,000 chats compared with 50", async () => {
  const [few, many]: [Login[], Login[]] = [[], []];
  // These two results are dropped, so the first login at each server does not count.
  await logIn(servers[0]);
  await logIn(servers[1]);
  for (let round = 0; round < ROUNDS; round++) {
    few.push(await logIn(servers[0]));
    many.push(await logIn(servers[1]));
  }
  const [base, own] = [few, many].map((logins) => undisturbed(logins.map(({ shown }) => shown)));
  console.log(`until the column of chats shows: ${base?.toFixed()} → ${own?.toFixed()} ms`);
  report("until the column of chats shows", Number(own) / Number(base), 2);
  const longest = medianOf(many.map((login) => login.longest));
  // This is a plain number of milliseconds, not a ratio like the one above.
  report("the longest task in milliseconds", longest, 100);
});
