/** What somebody wrote and the server doesn't have is there again, whatever happens to window and login. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { logInAs, openChat, openMainWindow, openSecondWindow } from "./harness/main-window";

declare global {
  var $getDatabaseTable: () => import("@/core/db").UserDatabase | null;
}

const PAIR = "1&2";
const PICTURE =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let server: DevServer;
let application: Application;
let page: Page;

const config = { ui: { defaultLang: "en" } };

async function start(after?: Application): Promise<void> {
  application = await startApplication({ config, ...(after && { after }) });
  page = await openMainWindow(application);
  await logInAs(page, server, "mia");
}

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  await start();
});
afterAll(async () => {
  await application.stop();
  await server.stop();
});

const chat = () => page.locator(".app-chat:not(.hidden)");
const field = () => chat().locator(".app-chat-sendbox-editor");
const row = (gid: string) => page.locator(`.app-menu-chat-item[data-gid="${gid}"]`);

const open = (gid: string) => openChat(page, gid);

/** What the database keeps of drafts and unsent messages, as one text. */
const saved = (kinds = "Draft|Unsent") =>
  page.evaluate(async (pattern) => {
    const table = $getDatabaseTable()?.common;
    const rows = await table?.filter(({ type }) => new RegExp(pattern).test(type)).toArray();
    return JSON.stringify(rows);
  }, kinds);

const waitUntilSaved = (...words: readonly string[]) =>
  waitFor(`${words.join(", ")} on the disk`, async () => {
    const text = await saved();
    return words.every((word) => text.includes(word));
  });

async function crash(): Promise<void> {
  application.process.kill("SIGKILL");
  await application.ended();
  await start(application);
}

async function type(gid: string, text: string, picture = ""): Promise<void> {
  await open(gid);
  if (picture) {
    await page.evaluate((url) => shellAPI.clipboardWriteImageFromDataURL(url), picture);
    await page.keyboard.press("Control+V");
    await field().locator("img").waitFor();
  }
  await page.keyboard.type(text);
}

const failed = () => chat().locator(".app-message-body:has(.is-send-failed)");

test("drafts and unsent messages are restored after a crash, and hidden from other accounts", async () => {
  const { rules } = server.control;
  const sofia = await Peer.logIn(server.address, "sofia");
  const group = server.actions.chatNamed("客户端研发组");
  const stranger = ["1", String(sofia.id)].sort().join("&");
  await type(group, "for the group");
  await type(PAIR, "half a sen", PICTURE);

  // The line is gone for good.
  rules.add({ on: "serverInfo", do: "drop" });
  server.actions.cut("mia");
  await type(stranger, "Hello, we haven't met.");
  await page.keyboard.press("Enter");
  await failed().waitFor();
  await waitUntilSaved("for the group", "half a sen", PICTURE);
  // Until then the text would return as a draft.
  await waitFor("the unsent message on the disk", async () =>
    (await saved("Unsent")).includes("we haven't met"),
  );
  rules.clear();
  await crash();

  await expect.poll(() => row(group).innerText()).toContain("Draft: for the group");
  await open(PAIR);
  expect(await field().innerText()).toContain("half a sen");
  expect(await field().locator("img").count()).toBe(1);
  await row(stranger).click();
  const heard = sofia.next("messagesend");
  await failed().getByRole("button", { name: "Send again" }).click();
  expect(await heard).toMatchObject({ data: [{ content: "Hello, we haven't met." }] });
  await failed().waitFor({ state: "detached" });
  await sofia.leave();

  await logInAs(page, server, "tom");
  await open(PAIR);
  expect(await field().innerText()).toBe("\n");
  expect(await page.locator(".draft").count()).toBe(0);
  await logInAs(page, server, "mia");
  await open(PAIR);
  expect(await field().innerText()).toContain("half a sen");
  expect(await saved()).not.toContain("we haven't met");
});

test("an uploading picture and the text after it are restored once, or as a copy if the server has received them", async () => {
  const { rules } = server.control;
  const group = server.actions.chatNamed("代码评审");
  rules.add({ on: "fileUpload", part: "request", do: "delay", milliseconds: 60_000 });
  await type(group, "behind the picture", await paintLarge());
  await page.keyboard.press("Enter");
  await waitUntilSaved("DraftPicture", "behind the picture");
  rules.add({ on: "messagesend", do: "drop" });
  await open(PAIR);
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Delete");
  await page.keyboard.type("and taken");
  await page.keyboard.press("Enter");
  const isTaken = () => server.actions.messages(PAIR).at(-1)?.content.endsWith("and taken");
  await waitFor("the message at the server", isTaken);
  rules.clear();
  await crash();

  await open(PAIR);
  const taken = chat().locator(".app-message-bubble", { hasText: "and taken" });
  await taken.waitFor();
  await failed().waitFor({ state: "detached" });
  expect(await taken.count()).toBe(1);
  expect(await field().innerText()).toBe("\n");
  await open(group);
  await failed().filter({ hasText: "behind the picture" }).waitFor();
  expect(await field().locator("img").count()).toBe(1);
  expect(await field().innerText()).not.toContain("behind");
});

test("if a second window has used the account, the first one continues its drafts", async () => {
  const group = server.actions.chatNamed("客户端研发组");
  await type(PAIR, "begun");
  await type(group, "to be sent");
  await waitUntilSaved("begun", "to be sent");
  const first = page;
  page = await openSecondWindow(application);
  await logInAs(page, server, "mia");
  await type(PAIR, " and continued");
  await open(group);
  await page.keyboard.press("Enter");
  await waitUntilSaved("begun and continued");
  await expect.poll(() => saved()).not.toContain("to be sent");

  page = first;
  await page.getByRole("button", { name: "Log in again" }).click();
  await page.waitForSelector("#app-view.hide-login", { state: "attached" });
  await expect.poll(() => row(PAIR).innerText()).toContain("Draft: begun and continued");
  await open(PAIR);
  expect(await field().innerText()).toBe("begun and continued");
  await open(group);
  expect(await field().innerText()).toBe("\n");
});

/** More than travels within a message. */
const paintLarge = () =>
  page.evaluate(() => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 200, height: 200 });
    const context = canvas.getContext("2d");
    for (let place = 0; place < 40_000; place++) {
      const color = (place * 2_654_435_761) % 16_777_216;
      if (context) context.fillStyle = `#${color.toString(16).padStart(6, "0")}`;
      context?.fillRect(place % 200, Math.floor(place / 200), 1, 1);
    }
    return canvas.toDataURL();
  });
