/** The packages that the company's server offers, for two accounts with different rights. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Extension } from "@/exts/base-extension";
import { type Application, startApplication } from "./harness/application";
import { logInAs, openChat, openMainWindow, openSecondWindow } from "./harness/main-window";

const PAIR = "1&2";
const TEXT = "Ticket #123 is mine.";
const REMINDER = "Remind me of this";

let server: DevServer;
let application: Application;
let mia: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  application = await startApplication({ config: { ui: { defaultLang: "en" } } });
  mia = await openMainWindow(application);
});
afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

/** Changes the next list that a person's client gets. */
const tellBot = (account: string, words: string) =>
  server.actions.write(account, "1&tavobot", words, { type: "botcommand", contentType: "text" });

const message = (page: Page) => page.locator(".app-message-content-text", { hasText: TEXT });
const link = (page: Page) => message(page).getByRole("link", { name: "#123" });

/** Opens the menu of the message, not that of its link. */
const openMenu = (page: Page) => message(page).click({ button: "right", position: { x: 5, y: 5 } });

const describe = (page: Page, name = "tickets") =>
  page.evaluate((wanted) => {
    const extension = ExtsRuntime?.exts.getExt(wanted) as Extension | undefined;
    const errors = extension?.errors.map(({ error }) => String(error)) ?? [];
    return {
      version: extension?.version,
      isModuleLoaded: extension?.isModuleLoaded,
      // On a busy machine, the code can also be reported as slow.
      errors: errors.filter((error) => !error.includes("more than 100ms")),
    };
  }, name);

const countLists = () => server.control.arrived("extensiongetlist").length;

/** The client asks for the list again when the connection is back. */
async function cutLine(account: string): Promise<void> {
  const before = countLists();
  server.actions.cut(account);
  await expect.poll(countLists).toBe(before + 1);
}

test("extensions add the functions that the account may use while the server offers them", async () => {
  server.actions.write("tom", PAIR, TEXT);
  tellBot("mia", "packages none");
  await logInAs(mia, server);
  await openChat(mia, PAIR);
  await message(mia).waitFor();
  await expect.poll(countLists).toBe(1);
  expect(await link(mia).count()).toBe(0);

  // The message is already on the screen when the package comes.
  await cutLine("mia");
  await link(mia).waitFor();
  await openMenu(mia);
  const focused = mia.locator("[role=menuitem]:focus");
  while ((await focused.filter({ hasText: REMINDER }).count()) === 0) {
    await mia.keyboard.press("ArrowDown");
  }
  await mia.keyboard.press("Enter");
  await mia.locator(".app-menu-chat-item", { hasText: `Tickets: ${TEXT}` }).waitFor();

  const tom = await openSecondWindow(application);
  await logInAs(tom, server, "tom");
  // The last package of the list, so the others are loaded by then.
  await expect.poll(async () => (await describe(tom, "damaged")).errors).toHaveLength(1);
  await openChat(tom, PAIR);
  await expect.poll(async () => (await describe(tom)).errors).toHaveLength(2);
  const refused = expect.stringContaining("has not permission");
  expect((await describe(tom)).errors).toEqual([refused, refused]);
  expect(await link(tom).count()).toBe(0);
  await openMenu(tom);
  await tom.getByRole("menuitem", { name: "Forward" }).waitFor();
  expect(await tom.getByText(REMINDER).count()).toBe(0);

  // A lost line changes nothing, but a new version replaces the old one.
  await mia.evaluate(() => {
    Object.assign(globalThis, { earlier: ExtsRuntime?.exts.getExt("tickets") });
  });
  const isSame = () =>
    mia.evaluate(() => Reflect.get(globalThis, "earlier") === ExtsRuntime?.exts.getExt("tickets"));
  await cutLine("mia");
  // Replies come in the order of the requests, so the list is here by then.
  await mia.evaluate(() => $server.socket.syncUserSettings().then(() => undefined));
  expect([await isSame(), (await describe(mia)).isModuleLoaded]).toEqual([true, true]);
  tellBot("mia", "packages new");
  await cutLine("mia");
  await expect.poll(() => describe(mia)).toMatchObject({ version: "1.1.0", isModuleLoaded: true });
  await link(mia).waitFor();

  const countProvided = (page: Page) =>
    page.evaluate(() => {
      const all: Extension[] = Reflect.get(Object(ExtsRuntime?.exts), "exts");
      return all.filter(({ isRemote, isModuleLoaded }) => isRemote && isModuleLoaded).length;
    });
  const provided = await countProvided(tom);
  expect(provided).toBeGreaterThan(0);
  await mia.evaluate(() => $server.logout());
  await expect.poll(() => countProvided(mia)).toBe(0);
  expect(await countProvided(tom)).toBe(provided);
});
