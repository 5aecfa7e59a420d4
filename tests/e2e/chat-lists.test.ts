/** Finding people and chats by keyboard, and creating groups. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { tabTo } from "./harness/main-window";

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  ({ page } = await startClient(server));
  await page.locator(".app-menu-chat-item").first().waitFor();
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

const result = () => page.locator(".app-menu-search-list .item.hover");
const hasFocus = (selector: string) =>
  page.waitForFunction((wanted) => document.activeElement?.matches(wanted), selector);

test("a colleague can be found by account, pinyin or part of the name, and gets a message", async () => {
  // Starts right after the login, while the first chat is still opening.
  await tabTo(page, "#chatsMenuSearchInput");
  for (const words of ["liu.yifan", "一帆"]) {
    await page.keyboard.press("Control+A");
    await page.keyboard.type(words);
    await waitFor(`a colleague called ${words}`, async () =>
      (await result().allInnerTexts()).some((text) => text.includes("刘一帆")),
    );
  }
  // Enter also works before the results are there.
  await page.keyboard.press("Control+A");
  await page.keyboard.type("liuyi");
  await page.keyboard.press("Enter");
  await page.locator(".app-chat:not(.hidden) .app-chat-title").getByText("刘一帆").waitFor();
  await hasFocus(".app-chat-sendbox-editor");
  await page.keyboard.type("Lunch?");
  await page.keyboard.press("Enter");

  const gid = await page.evaluate(() => location.hash.split("?")[0]?.split("/").at(-1) ?? "");
  await waitFor("the message", () =>
    server.actions.messages(gid).some(({ content }) => content === "Lunch?"),
  );
  // The search has closed, and the list shows the new chat.
  await page.locator(`.app-menu-chat-item.active[data-gid="${gid}"]`).getByText("Lunch?").waitFor();
  expect(await page.locator("#chatsMenuSearchInput").inputValue()).toBe("");
});

test("a new group with three members and a category appears in all of their lists", async () => {
  await page.evaluate(() => {
    const { config } = $profile.user ?? {};
    if (config) config.groupsCategories = { "": { order: 1 }, Launch: { order: 2 } };
  });
  const colleagues = { "zhao.min": "赵敏", tom: "Tom Becker", "liu.yifan": "刘一帆" };
  const people = await Promise.all(
    Object.keys(colleagues).map((account) => Peer.logIn(server.address, account)),
  );

  await page.locator(".app-chats-menu-heading").getByRole("button").last().click();
  await page.getByRole("menuitem", { name: "New chat" }).click();
  await hasFocus(".app-members-select-dialog input");
  for (const [account, name] of Object.entries(colleagues)) {
    await page.keyboard.type(account);
    const found = page.locator(".app-members-select [role=checkbox]");
    await waitFor(name, async () => (await found.allInnerTexts()).join().trim() === name);
    await page.keyboard.press("Enter");
  }
  await page.getByText("Chosen (3)").waitFor();
  await page.getByRole("button", { name: "OK" }).click();

  await hasFocus(".chat-create-groups-info input");
  await page.keyboard.type(" Launch team ");
  await page.locator(".chat-create-groups-info select").selectOption("Launch");
  await page.getByRole("button", { name: "Start chat" }).click();
  await page.locator(".app-chat:not(.hidden) .app-chat-title").getByText("Launch team").waitFor();

  for (const { account, received } of people) {
    const isNew = ({ data }: { data?: unknown }) =>
      Reflect.get(Object(data), "name") === "Launch team";
    await waitFor(`the group at ${account}`, () => received.some(isNew));
  }
  await page.locator(".app-chats-menu-heading").getByRole("button").first().click();
  await page.getByRole("menuitemcheckbox", { name: "Groups" }).click();
  const category = page.locator(".group-list", { hasText: "Launch (1)" }).last();
  await category.locator(".app-menu-chat-item.active").getByText("Launch team").waitFor();
  for (const person of people) await person.leave();
});

test("opening a chat that doesn't exist any more shows the one that needs a reply", async () => {
  await page.evaluate(() => {
    location.hash = "#/chats/recents";
  });
  server.actions.write("tom", "1&2", "Are you there?");
  await page.locator('[data-gid="1&2"]').getByText("Are you there?").waitFor();
  await page.evaluate(() => {
    location.hash = "#/chats/recents/gone";
  });
  await page.locator(".app-chat:not(.hidden) .app-chat-title").getByText("Tom Becker").waitFor();
});
