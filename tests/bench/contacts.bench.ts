/** The contacts of the largest company beside those of a small one. */
import { setTimeout as sleep } from "node:timers/promises";
import { type DevServer, startDevServer } from "@dev-server/server";
import { startClient, stopClients } from "@tests/e2e/harness/client";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { report, undisturbed } from "./ratio";

/** What people do there. Each resolves once the result is laid out. */
interface Visit {
  /**
   * Waits until another member is first in the list, so there has to be a second page.
   */
  turnPage(): Promise<void>;
  openBranch(): Promise<void>;
  leave(): Promise<void>;
  comeBack(): Promise<void>;
}

/**
 * For the type checker alone. The value is set inside the browser page by prepareVisit and doesn't
 * exist in the test's own process.
 */
declare global {
  var contactsVisit: Visit;
}

interface Company {
  readonly server: DevServer;
  readonly page: Page;
  /** Seconds of work of the page's main thread, without waiting and other programs. */
  readWork(): Promise<number>;
}

const ROUNDS = 25;
const NOISE = { account: "mia", messages: 100 };
const SECONDS = 10;

let small: Company;
let large: Company;

/**
 * Returns once a first message is visible, so that loading the page doesn't run into a
 * measurement.
 */
async function open(options: Parameters<typeof startDevServer>[0]): Promise<Company> {
  const server = await startDevServer({ port: 0, ...options });
  const { page } = await startClient(server, "mia", { isQuiet: true });
  await page.locator(".app-message-bubble").first().waitFor();
  const session = await page.context().newCDPSession(page);
  // Thread ticks count the time that the thread really ran. With the default clock, time lost to
  // other programs would be included.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const readWork = async (): Promise<number> => {
    const { metrics } = await session.send("Performance.getMetrics");
    // The metric is a running total, so callers take the difference of two readings. If it is
    // missing, NaN spreads into the result instead of a plausible number.
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
  };
  return { server, page, readWork };
}

beforeAll(async () => {
  small = await open({});
  large = await open({ people: 50_000, chats: 5000 });
}, 240_000);
afterAll(async () => {
  await stopClients();
  // A company is undefined if its start failed, and the other one must still be stopped.
  for (const company of [small, large]) await company?.server.stop();
});

async function measure({ readWork }: Company, work: () => Promise<unknown>): Promise<number> {
  const before = await readWork();
  await work();
  return (await readWork()) - before;
}

test("hidden contacts need almost no time", async () => {
  // Waits three seconds for earlier work to fade, then measures ten seconds in which the test
  // itself does nothing.
  const follow = async (): Promise<number> => {
    await sleep(3000);
    return measure(large, () => sleep(SECONDS * 1000));
  };
  large.server.actions.startNoise(NOISE);
  // Must come before the contacts are opened for the first time, since the page can't be brought
  // back to that state without a reload.
  const never = await follow();
  const { page } = large;
  // Visits both the groups and the members, so that the two lists have been drawn before they are
  // hidden.
  for (const place of ["groups/joined", "members/root"]) {
    await page.evaluate((route) => {
      location.hash = `#/contacts/${route}`;
    }, place);
    await page.locator(".app-contacts-page .app-list-item").first().waitFor();
  }
  await page.evaluate(() => {
    location.hash = "#/chats";
  });
  const hidden = await follow();
  large.server.actions.stopNoise();
  // Half a second of work in the ten seconds would print as 5.0 % busy.
  console.log(`${((100 * never) / SECONDS).toFixed(1)} % busy`);
  report("the page's work with hidden contacts, at 100 messages a second", hidden / never, 1.2);
});

/**
 * Runs inside the page, to which just its source text is sent. Its helpers therefore have to be
 * defined within it, and nothing from the surrounding module can be used.
 */
function prepareVisit(): void {
  const frame = () => new Promise(requestAnimationFrame);
  const findAll = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  const rows = () => findAll(".app-contacts-page .app-list-item");
  // A missing element and one in a hidden part of the page both come out as false, because neither
  // has a height.
  const isLaidOut = (element: Element | null | undefined) =>
    Boolean(element?.getBoundingClientRect().height);
  globalThis.contactsVisit = {
    async turnPage() {
      const before = rows()[0]?.dataset.gid;
      const [button] = findAll(".app-contacts-tools .btn:not(.disabled)");
      button?.click();
      // Looks once per frame. Comparing the gid matters, as the old rows are laid out too and
      // would end the wait at once.
      while (!isLaidOut(rows()[0]) || rows()[0]?.dataset.gid === before) await frame();
    },
    async openBranch() {
      const [toggle] = findAll(".app-depts-tree .icon:not(.is-leaf)");
      const branch = toggle?.closest(".group-list");
      toggle?.click();
      while (!isLaidOut(branch?.querySelector(".group-list"))) await frame();
      // Closes the branch again, so that the next round finds the tree as this one did.
      toggle?.click();
      while (branch?.querySelector(".group-list")) await frame();
    },
    async leave() {
      location.hash = "#/chats";
      while (isLaidOut(rows()[0])) await frame();
      // Lets the work caused by leaving finish, so that it isn't counted for the return that
      // follows.
      await new Promise((resolve) => setTimeout(resolve, 200));
    },
    async comeBack() {
      findAll(".nav-item[data-id=contacts]")[0]?.click();
      while (!isLaidOut(rows().at(-1))) await frame();
    },
  };
}

test("turning pages, expanding departments and returning, in companies of 50,000 and 400", async () => {
  const companies = [small, large];
  for (const { page } of companies) {
    await page.evaluate(() => {
      location.hash = "#/contacts/members/root";
    });
    // The fiftieth row shows that a full page of members has been drawn, in the small company as
    // well.
    await page.locator(".app-contacts-page .app-list-item").nth(49).waitFor();
    await page.evaluate(prepareVisit);
  }
  for (const [name, step] of [
    ["a page of members", "turnPage"],
    ["a branch of the tree", "openBranch"],
    ["coming back to the contacts", "comeBack"],
  ] as const) {
    const times: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      // Both companies are measured within each round, so that a slow phase of the machine affects
      // both.
      for (const [place, company] of companies.entries()) {
        // Leaving is done outside the measurement, which covers just the way back.
        if (step === "comeBack") await company.page.evaluate(() => contactsVisit.leave());
        const run = () => company.page.evaluate((method) => contactsVisit[method](), step);
        // The work is read in seconds and kept in milliseconds: 0.012 becomes 12.
        times[place]?.push(1000 * (await measure(company, run)));
      }
    }
    const [base, own] = [undisturbed(times[0]), undisturbed(times[1])];
    console.log(`${name}: ${base.toFixed(1)} → ${own.toFixed(1)} ms`);
    report(name, own / base, 1.2);
  }
}, 240_000);
