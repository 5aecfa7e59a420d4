/** Finding people and groups in the contacts, and the card that every name leads to. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { startClient, stopClients } from "./harness/client";
import { tabTo } from "./harness/main-window";

declare global {
  var $chatsStore: typeof import("@/core/im/chats-store").chatsStore;
}

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  ({ page } = await startClient(server));
  // The first chat takes the keyboard when it opens.
  await hasFocus(".app-chat-sendbox-editor");
});
afterEach(() => {
  server.control.rules.clear();
  server.control.allowLogins();
});
afterAll(async () => {
  expect(server?.control.wrong()).toEqual([]);
  await stopClients();
  await server?.stop();
});

/** Once it has come in: before that, Escape is not meant for it. */
const card = () => page.locator(".contextmenu-member_profile.in");
const rows = () => page.locator(".app-contacts-page .app-list-item");
const names = () => page.locator(".app-contacts-page .app-list-item .title").allInnerTexts();
const dept = (name: string) => page.getByRole("treeitem", { name, exact: true });
const team = () => server.actions.chatNamed("客户端研发组");
const openChat = () => page.locator(".app-chat:not(.hidden)");
const goTo = (route: string) =>
  page.evaluate((hash) => {
    location.hash = hash;
  }, route);
const hasFocus = (selector: string) =>
  page.waitForFunction((wanted) => document.activeElement?.matches(wanted), selector);

const countChatsOfTwo = () =>
  page.evaluate(() => $chatsStore.getPrivateChats({ sortRules: false }).length);

test("a colleague can be found and contacted with the keyboard, by department, name and account", async () => {
  const before = await countChatsOfTwo();
  await tabTo(page, ".nav-item[data-id=contacts]");
  await page.keyboard.press("Enter");
  await expect.poll(() => rows().count()).toBe(50);

  await tabTo(page, "[role=treeitem]");
  // The company, the first department, and the second with its own.
  for (const key of ["ArrowDown", "ArrowDown", "ArrowRight", "ArrowDown", "Enter"]) {
    await page.keyboard.press(key);
  }
  const isMarked = dept("客户端组").and(page.locator("[aria-selected=true]"));
  await isMarked.waitFor();
  await expect.poll(names).toContain("Tom Becker");
  expect(await names()).not.toContain("王建国");

  await tabTo(page, ".app-contacts-tools input");
  for (const text of ["jonas", "Jonas W"]) {
    await page.keyboard.press("Control+A");
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
    await expect.poll(names).toEqual(["Jonas Weber"]);
  }
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await card().getByText("@jonas").waitFor();
  await tabTo(page, ".contextmenu-member_profile .btn.primary");
  await page.keyboard.press("Enter");
  await openChat().locator(".app-chat-title").getByText("Jonas Weber").waitFor();
  await hasFocus(".app-chat-sendbox-editor");
  await page.keyboard.type("Lunch?");
  await page.keyboard.press("Enter");
  await openChat().locator(".app-message-bubble").getByText("Lunch?").waitFor();
  expect(await countChatsOfTwo()).toBe(before + 1);

  // The next visit finds the department, but nothing in the search field.
  await goTo("#/contacts");
  await isMarked.waitFor();
  expect(await page.locator(".app-contacts-tools input").inputValue()).toBe("");
  await expect.poll(names).toContain("Tom Becker");
});

test("a department selected while offline shows an error, and loads after the reconnect", async () => {
  await goTo("#/contacts/members/root");
  await expect.poll(() => rows().count()).toBe(50);
  server.control.refuseLogins(503);
  server.actions.cut("mia");
  await page.waitForFunction(() => $profile.user?.statusName === "offline");
  await dept("总裁办").click();
  await page.getByText("You're offline. This list loads").waitFor();
  server.control.allowLogins();
  await expect.poll(names).toContain("王建国");
});

test.each([
  ["the avatar beside a message", ".app-message-header .avatar", "@"],
  ["a mention", '.app-message-bubble a[href^="@"]', "@mia"],
  ["the title of a chat with one colleague", ".app-chat-title a", "@tom"],
])("%s opens the profile", async (_, opener, account) => {
  await goTo(account === "@tom" ? "#/chats/recents/1&2" : `#/chats/recents/${team()}`);
  await openChat().locator(opener).last().click();
  await card().getByText(account).first().waitFor();
  await page.keyboard.press("Escape");
  await card().waitFor({ state: "detached" });
});

test("an open profile shows changes of status, name and department", async () => {
  server.actions.setStatus("tom", "away");
  await goTo("#/chats/recents/1&2");
  await openChat().locator(".app-chat-title a").click();
  await card().getByText("Away").waitFor();
  server.actions.setStatus("tom", "busy");
  await card().getByText("Busy").waitFor();
  const { depts } = server.actions.ask("mia", "sysgetdepts", []) as {
    depts: Record<string, { name: string }>;
  };
  const dept = Object.keys(depts).find((id) => depts[id]?.name === "总裁办");
  const data = { id: 2, realname: "Tom B.", dept: Number(dept) };
  server.actions.push("mia", { method: "userupdate", data });
  await card().getByText("Tom B.").waitFor();
  await card().getByText("总裁办").waitFor();
});
