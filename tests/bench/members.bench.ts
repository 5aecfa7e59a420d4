/*
 * Measures how a large company affects login and the running page, in the real application with a
 * blank entry page. A bundled test module is loaded into that page, and the tests reach the stores
 * through the globals testPage and peoplePage. The first test compares logins with a small and a
 * large local database; the second changes people's status at a steady rate and reads the busy
 * time of the page. Server, application and page are shared, and the last login decides which
 * server the page talks to.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { type DevServer, startDevServer } from "@dev-server/server";
import { compare, report } from "@tests/bench/ratio";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { bundleForPage, loadIntoPage } from "@tests/e2e/harness/modules";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";

let server: DevServer;
let application: Application;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ people: 50_000 });
  application = await startApplication({ env: { BROWSER_URL_PARAMS: "ENTRY=blank" } });
  page = await application.page();
  await loadIntoPage(page, await bundleForPage("tests/e2e/harness/members-page.ts"));
  await page.evaluate(() => testPage.ready);
  // With a debugger attached, logging takes longer than the work itself.
  await page.evaluate(() => Reflect.get(window, "$setDebugLogLevel")(2));
});
afterAll(async () => {
  await application.stop();
  await server.stop();
});

/**
 * The empty then drops the result of the login, so it is not serialized and sent back from the
 * page.
 */
const logIn = ({ address }: DevServer) =>
  page.evaluate((info) => testPage.login(info).then(() => {}), {
    server: address,
    account: "tom",
    authKey: "tavrix",
  });

test("a login with few and many people in the database", async () => {
  // Each server has its own database, also for the same account.
  const other = await startDevServer({ people: 50_000 });
  // Logs in first, because the rows go into the database of whoever is logged in. The recently
  // used ids are 1000 to 1099 on both sides, so only the number of stored people differs.
  const fill = async (place: DevServer, count: number) => {
    await logIn(place);
    await page.evaluate(async (size) => {
      const people = Array.from({ length: size }, (_, index) => ({
        id: 1000 + index,
        account: `p${index}`,
        realname: `Person ${index}`,
      }));
      await testPage.db.members?.bulkPut(people);
      peoplePage.membersStore.recordRecentAccess(people.slice(0, 100).map(({ id }) => id));
    }, count);
  };
  await fill(other, 100);
  await fill(server, 50_000);
  // Both servers know 50,000 people, which leaves the local database as the difference. Baseline
  // and subject log in at different servers.
  await compare({
    name: "logging in with 50,000 members in the database against 100",
    baseline: () => logIn(other),
    subject: () => logIn(server),
    atMost: 1.1,
    rounds: 25,
  });
  await other.stop();
});

test("all colleagues log in within a short time", async () => {
  // Watches ids 40,000 to 44,999 and sends 100 * 10 = 1,000 changes. Since that is fewer than
  // 5,000, no position in the list gets a second change.
  const [first, watched, rate, seconds] = [40_000, 5000, 100, 10];
  await logIn(server);
  const accounts = await page.evaluate(
    async ([from = 0, count = 0]) => {
      const ids = Array.from({ length: count }, (_, index) => from + index);
      const people = await peoplePage.membersStore.asyncGetMembers(ids);
      peoplePage.membersStore.fetchFromRemote(ids);
      // The rows on the screen.
      peoplePage.membersStore.subscribe(ids.slice(0, 50), () => document.title.length);
      return people?.map((person) => person?.account ?? "") ?? [];
    },
    [first, watched],
  );
  // Lets the work of login and fetching end before the first reading.
  await sleep(5000);
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  // TaskDuration is in seconds. Two busy seconds within the ten give 0.2, the number compared
  // below.
  const readBusyTime = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0;
  };
  const before = await readBusyTime();
  // Started but not awaited, so the request competes with the changes of status. Id 45,000 is the
  // first one after the watched range.
  const wait = page.evaluate((someone) => {
    const { membersStore } = peoplePage;
    const begin = performance.now();
    return new Promise<number>((resolve) => {
      // Subscribes before asking, so the answer cannot be missed. The callback must not run within
      // subscribe itself, as the constant it uses is not set until then.
      const subscription = membersStore.subscribe(someone, () => {
        membersStore.unsubscribe(subscription);
        resolve((performance.now() - begin) / 1000);
      });
      membersStore.getMember(someone);
    });
  }, first + watched);
  for (let change = 0; change < rate * seconds; change += 1) {
    server.actions.setStatus(accounts[change % watched] ?? "", change % 2 ? "busy" : "away");
    await sleep(1000 / rate);
  }
  const busy = (await readBusyTime()) - before;
  report(`the page's time that ${rate} changes of status a second take`, busy / seconds, 0.2);
  // The page itself took this time, so awaiting it only after the loop adds nothing.
  report("seconds until somebody's name appears meanwhile", await wait, 4);
});
