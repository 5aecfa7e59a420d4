/** The history window, which draws the main window's data. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { openPointer, placeOnScreen } from "@host/testing/pointer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { type Application, waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { openChat } from "./harness/main-window";
import { replaceSaveDialog, type SaveDialog } from "./harness/save-dialog";

declare global {
  var $filesStore: typeof import("@/core/files/files-store").filesStore;
}

const GROUP = "客户端研发组";

let saveDialog: SaveDialog;
let server: DevServer;
let application: Application;
let main: Page;
let child: Page;
let group: string;

beforeAll(async () => {
  saveDialog = replaceSaveDialog();
  server = await startDevServer();
  group = server.actions.chatNamed(GROUP);
  ({ application, page: main } = await startClient(server, "mia", {
    env: { PATH: saveDialog.path },
  }));
  await openChat(main, group);
});
beforeEach(async () => {
  server.control.rules.clear();
  if (!child || child.isClosed()) child = await openHistory();
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
  saveDialog?.remove();
});

async function openHistory(): Promise<Page> {
  await main.locator(".app-chat:not(.hidden) [data-id=chat-history]").click();
  const page = await application.page("chathistory");
  await page.locator(".app-message-list").waitFor();
  return page;
}

const shown = () => child.locator(".app-chat-history:not(.hidden)");
const pageNumber = () => shown().locator(".pager-number").innerText();
const press = (name: string) => shown().getByRole("button", { name }).click();
const choose = (name: string) =>
  child.locator(".app-chats-history-menu [data-gid]", { hasText: name }).first().click();

test("the history can be read back to the first day, and each chat keeps its position", async () => {
  const stores = ["$chatsStore", "$getDatabaseTable", "$socket"];
  expect(await child.evaluate((names) => names.filter((name) => name in window), stores)).toEqual(
    [],
  );
  const newest = await pageNumber();
  await press("First page");
  await shown().getByText("Pistachio").first().waitFor();
  expect(await pageNumber()).toMatch(/^1 /);
  await press("Next page");
  await expect.poll(pageNumber).toMatch(/^2 /);

  await choose("移动端");
  await shown().getByRole("tab", { name: "安卓适配" }).click();
  await expect.poll(() => shown().locator(".app-message-bubble").count()).toBeGreaterThan(0);
  await choose(GROUP);
  expect(await pageNumber()).toMatch(/^2 /);
  await press("Last page");
  await expect.poll(pageNumber).toBe(newest);
});

test("a message from three years ago can be downloaded and found, and is shown with the ones around it", async () => {
  // Long enough to be seen.
  server.control.rules.add({ on: "messagesync", do: "delay", milliseconds: 300, times: 1 });
  await child.getByRole("button", { name: "Download history" }).click();
  await child.getByRole("menuitem", { name: /^All time/ }).click();
  await child.getByText(/^Downloading/).waitFor();
  const field = child.getByPlaceholder("Search history");
  await expect.poll(() => field.isEnabled()).toBe(true);
  await child.locator(".app-history-search select").nth(1).selectOption("");
  await field.fill("pistachio cake");
  const around = child.locator(".app-chat-message-context");
  const found = around.locator(".app-message-item.highlight");
  await expect
    .poll(() => found.locator("span.highlight").allTextContents())
    .toEqual(["Pistachio", "cake"]);
  const count = () => around.locator(".app-message-bubble-item").count();
  const before = await count();
  await around.getByRole("button", { name: "Load more" }).first().dispatchEvent("click");
  await expect.poll(count).toBeGreaterThan(before);
  await field.fill("");
  await shown().locator(".app-message-list").waitFor();
});

test("the pointer reaches the search field and its filters, which lie on a part that moves the window", async () => {
  const pointer = await openPointer(application.display);
  onTestFinished(pointer.close);
  const header = child.locator(".app-chats-history-header");
  for (const control of await header.locator("select, label").all()) {
    await pointer.pointAt(await placeOnScreen(control), "page");
  }
});

test("a new message is added to the history, and disappears when it is recalled", async () => {
  await shown().locator(".app-history-messages").press("Home");
  const first = shown().locator(".app-message-list > *").first();
  const findTop = () => first.evaluate((row) => row.getBoundingClientRect().top);
  await expect.poll(findTop).toBeGreaterThan(0);
  await child.evaluate(async () => {
    const moves = document.getAnimations().filter((one) => one instanceof CSSTransition);
    await Promise.allSettled(moves.map(({ finished }) => finished));
  });
  const top = await findTop();
  const {
    id: _id,
    index: _index,
    date: _date,
    ...written
  } = server.actions.write("tom", group, "Meet me at the old harbour");
  const text = shown().getByText("Meet me at the old harbour");
  await text.waitFor();
  expect(await findTop()).toBeCloseTo(top, 0);
  await server.actions.ask("tom", "messageretract", [[{ ...written, deleted: true }]]);
  await text.waitFor({ state: "detached" });
});

test("a page that couldn't be loaded while offline shows an error, and loads after the reconnect", async () => {
  const countRequests = () => server.control.arrived("messagesync").length;
  const before = countRequests();
  server.control.rules.add({ on: "messagesync", do: "drop", times: 1 });
  await press("Previous page");
  await expect.poll(countRequests).toBe(before + 1);
  server.control.refuseLogins(503);
  server.actions.cut("mia");
  await shown().getByText("Couldn’t get the messages").waitFor();
  server.control.allowLogins();
  await main.evaluate(() => $server.reconnect().catch(() => {}));
  await shown().locator(".app-message-bubble").first().waitFor();
  await press("Last page");
});

/** Clicks an item in the menu of an element, wherever the list is scrolled to. */
async function chooseFromMenu(selector: string, item: string): Promise<void> {
  await shown().locator(selector).last().dispatchEvent("contextmenu");
  await child.getByRole("menuitem", { name: item, exact: true }).click();
}

test("menu items run once, and show their result in the visible window", async () => {
  const bubble = ".app-message-content-text";
  const text = await shown().locator(bubble).last().innerText();
  await chooseFromMenu(bubble, "Copy");
  await expect.poll(() => main.evaluate(() => shellAPI.clipboardReadText())).toBe(text);

  saveDialog.answer("/dev/null/notes.md");
  await child.evaluate(() => shellAPI.currentWindow.focus());
  await chooseFromMenu(".app-message-bubble > .app-message-content-file", "Download");
  await child.locator(".messager.danger").waitFor();
  expect(await main.locator(".messager.danger").count()).toBe(0);

  await chooseFromMenu(".app-message-header .avatar", "Send message");
  await expect.poll(() => main.evaluate(() => shellAPI.currentWindow.isFocused())).toBe(true);
  expect(await main.evaluate(() => location.hash)).toMatch(/^#\/chats\/recents\/\d+&\d+$/);
  await openChat(main, group);
});

const countSubscriptions = () =>
  main.evaluate(() =>
    [$chatsStore, $chatMessagesStore, $filesStore].map(
      ({ channel }) => Reflect.get(channel, "subscribers").size,
    ),
  );

test("a closed or destroyed window leaves no subscriptions; a logout closes it", async () => {
  const close = async (how: "close" | "destroy") => {
    await child.evaluate((name) => void shellAPI.currentWindow[name](), how);
    await waitFor("the end of the window", () => child.isClosed());
    await expect
      .poll(() => main.evaluate(() => window.$hasChildWindow?.("chathistory")))
      .toBe(false);
  };
  await close("close");
  const before = await countSubscriptions();
  child = await openHistory();
  expect(await countSubscriptions()).not.toEqual(before);
  await close("destroy");
  await expect.poll(countSubscriptions).toEqual(before);
  child = await openHistory();
  await main.evaluate(() => $server.logout());
  await waitFor("the end of the window", () => child.isClosed());
});
