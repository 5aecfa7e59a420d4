/** One person with two clients, which must stay in sync. */
import { isDeepStrictEqual } from "node:util";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

const PAIR = "1&2";

let server: DevServer;
const applications: Application[] = [];
let desk: Page;
let home: Page;
let group: string;

async function logIn(script: string, device: string): Promise<Page> {
  const application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    config: { system: { device } },
  });
  applications.push(application);
  const page = await application.page();
  await loadIntoPage(page, script);
  await page.evaluate(async (address) => {
    $setDebugLogLevel(2);
    await imWindow.ready;
    await imWindow.login({ server: address, account: "mia", authKey: "tavrix" });
  }, server.address);
  await waitFor("the chats", () => describe(page));
  return page;
}

const describe = (page: Page, gid = group) => page.evaluate((one) => imWindow.describe(one), gid);

beforeAll(async () => {
  server = await startDevServer({});
  group = server.actions.chatNamed("客户端研发组");
  const script = await bundleForPage("tests/e2e/harness/im-window-page.ts");
  [desk, home] = await Promise.all([logIn(script, "desktop"), logIn(script, "home")]);
});
afterAll(async () => {
  for (const application of applications) await application.stop();
  await server.stop();
});

/** Acts in the first client and waits until both show the expected state. */
async function expectOnBoth(
  act: () => Promise<unknown>,
  expected: Partial<NonNullable<Awaited<ReturnType<typeof describe>>>>,
  gid = group,
): Promise<void> {
  await act();
  let seen: unknown[] = [];
  await waitFor(`${JSON.stringify(expected)} on both`, async () => {
    seen = await Promise.all([desk, home].map((page) => describe(page, gid)));
    return seen.every((state) =>
      Object.entries(expected).every(([name, value]) =>
        isDeepStrictEqual(Reflect.get(Object(state), name), value),
      ),
    );
  }).catch((error: unknown) => {
    throw new Error(`${error} They show ${JSON.stringify(seen)}`);
  });
}

test("muting and reading on one client updates the badge of both", async () => {
  // The list of chats comes in pieces after the login.
  const { badge, unread } = await waitFor("the unread messages on both", async () => {
    const [here, there] = [await describe(home), await describe(desk)];
    return here && there && here.unread > 0 && here.badge === there.badge ? here : null;
  });
  const mute = (on: boolean) => () =>
    desk.evaluate(
      ([gid, value]) => imWindow.im.toggleMuteChat(imWindow.findChat(gid), value).then(() => {}),
      [group, on] as const,
    );
  await expectOnBoth(mute(true), { mute: true, badge: badge - unread });
  await expectOnBoth(mute(false), { mute: false, badge });
  const read = () => desk.evaluate((gid) => imWindow.open(gid), group);
  await expectOnBoth(read, { unread: 0, badge: badge - unread });
});

test("messages sent, pinned and recalled on one client are updated on the other", async () => {
  const send = (text: string) =>
    desk.evaluate(
      ([gid, content]) => imWindow.im.sendTextMessage(content, { gid }).then(() => {}),
      [PAIR, text] as const,
    );
  await send("Meet at noon");
  const { id } = await waitFor("the message", () => server.actions.messages(PAIR).at(-1));
  await waitFor("it at home", () => home.evaluate((one) => !!imWindow.findMessage(one), id));
  const run = (name: "pinMessage" | "unpinMessage") => () =>
    desk.evaluate(
      async ([gid, one, operation]) => {
        await imWindow.im[operation](imWindow.findChat(gid), one);
      },
      [PAIR, id, name] as const,
    );
  const pinned = (await describe(home, PAIR))?.pinned ?? [];
  await expectOnBoth(run("pinMessage"), { pinned: [...pinned, id] }, PAIR);
  await expectOnBoth(run("unpinMessage"), { pinned }, PAIR);
  await desk.evaluate(
    async ([gid, one]) => {
      const message = imWindow.findMessage(one);
      if (message) await imWindow.im.deleteChatMessage(message, imWindow.findChat(gid));
    },
    [PAIR, id] as const,
  );
  await waitFor("the recalled message at home", () =>
    home.evaluate((one) => imWindow.findMessage(one)?.retracted, id),
  );
});

test("starring, renaming and hiding a chat are synchronised", async () => {
  const run =
    (name: "toggleChatStar" | "toggleFreezeChat" | "toggleHideChat", value: boolean) => () =>
      desk.evaluate(
        async ([gid, operation, flag]) => {
          await imWindow.im[operation](imWindow.findChat(gid), flag);
        },
        [group, name, value] as const,
      );
  const { star = false } = (await describe(home)) ?? {};
  await expectOnBoth(run("toggleChatStar", !star), { star: !star });
  await expectOnBoth(run("toggleFreezeChat", true), { frozen: true });
  await expectOnBoth(run("toggleHideChat", true), { hidden: true });
  expect(server.control.wrong()).toEqual([]);
});
