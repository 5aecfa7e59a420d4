/** No word is lost, none comes twice, whatever happens to line, server and program. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

const SOCKET_TIMEOUT = 1500;
const PAIR = "1&2";

let script: string;
let server: DevServer;
const applications: Application[] = [];

interface Client {
  readonly application: Application;
  readonly page: Page;
}

async function startClient(account: string, after?: Application): Promise<Client> {
  const application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    config: { system: { "socket.timeout": SOCKET_TIMEOUT, "http.timeout": 4000 } },
    ...(after && { after }),
  });
  applications.unshift(application);
  const page = await application.page();
  await loadIntoPage(page, script);
  await page.evaluate(
    async ([address, name]) => {
      $setDebugLogLevel(2);
      await imPage.ready;
      await imPage.login({ server: address, account: name, authKey: "tavrix" });
      void imPage.stayOnline();
    },
    [server.address, account] as const,
  );
  return { application, page };
}

const settle = ({ page }: Client) =>
  waitFor("everything missed to come", () => page.evaluate(() => imPage.isSettled()));

beforeAll(async () => {
  script = await bundleForPage("tests/e2e/harness/im-page.ts");
});
beforeEach(async () => {
  server = await startDevServer({});
});
afterEach(async () => {
  for (const application of applications.splice(0)) await application.stop();
  await server.stop();
});

test("what the server took stands once and in order on both sides, the rest shows as failed", async () => {
  const first = server.actions.messages(PAIR).length + 1;
  const mia = await startClient("mia");
  let tom = await startClient("tom");
  for (const { page } of [mia, tom]) await page.evaluate((gid) => imPage.openChat(gid), PAIR);

  const write = ({ page }: Client, name: string, from: number, count: number) =>
    page.evaluate(
      async ([gid, who, start, total]) => {
        for (let number = start; number < start + total; number++) {
          void imPage.im.sendTextMessage(`${who} ${number}`, { gid });
          await new Promise((resolve) => setTimeout(resolve, 8));
        }
      },
      [PAIR, name, from, count] as const,
    );
  const disturb = async (rounds: number) => {
    const { rules } = server.control;
    for (let round = 0; round < rounds; round++) {
      rules.add({ on: "messagesend", do: "drop", skip: 7, times: 3 });
      rules.add({ on: "messagesend", do: "double", skip: 5, times: 3 });
      rules.add({ on: "messagesend", part: "request", do: "drop", skip: 11, times: 2 });
      await new Promise((resolve) => setTimeout(resolve, 400));
      server.actions.cut(round % 2 === 0 ? "mia" : "tom");
    }
  };
  const writing = [write(mia, "mia", 0, 500), write(tom, "tom", 0, 250), disturb(5)];
  await Promise.all(writing.slice(1));
  tom.application.process.kill("SIGKILL");
  await tom.application.ended();
  tom = await startClient("tom", tom.application);
  await tom.page.evaluate((gid) => imPage.openChat(gid), PAIR);
  await Promise.all([writing[0], write(tom, "tom", 250, 250), disturb(3)]);
  server.control.rules.clear();

  const taken = server.actions
    .messages(PAIR, first)
    .map(({ index, gid, content }) => [index, gid, content]);
  const contents = taken.map(([, , content]) => content);
  expect(new Set(contents).size).toBe(contents.length);
  for (const client of [mia, tom]) {
    await settle(client);
    await client.page.evaluate(([gid, from]) => imPage.showFrom(gid, from), [PAIR, first] as const);
    const since = (list: readonly (readonly [number, ...unknown[]])[]) =>
      list.filter(([index]) => index >= first);
    await waitFor("all messages to show", async () => {
      const { list } = await client.page.evaluate((gid) => imPage.shown(gid), PAIR);
      return since(list).length >= taken.length;
    });
    const { list, unsent } = await client.page.evaluate((gid) => imPage.shown(gid), PAIR);
    expect(since(list)).toEqual(taken);
    expect(since(await client.page.evaluate((gid) => imPage.saved(gid), PAIR))).toEqual(taken);
    if (client !== mia) continue;
    // Whatever isn't there is known to have failed.
    const all = Array.from({ length: 500 }, (_, number) => `mia ${number}`);
    const lost = all.filter((text) => !contents.includes(text));
    expect(lost.length).toBeGreaterThan(0);
    expect([...unsent].sort()).toEqual(lost.map((text) => `${text}: failed`).sort());
  }
  expect(server.control.wrong()).toEqual([]);
});
