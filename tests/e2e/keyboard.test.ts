/** A working day without a mouse. After each key press, people must see where they are. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { choose, expectFocus, expectMarkedFocus, press, pressUntil } from "./harness/focus";

let server: DevServer;
let application: Application;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  ({ application, page } = await startClient(server));
  const file = join(application.folder, "notes.txt");
  writeFileSync(file, "Notes");
  page.on("filechooser", (chooser) => void chooser.setFiles(file));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
});

const inChat = (selector: string) => page.locator(`.app-chat:not(.hidden) ${selector}`);
const editor = () => inChat(".app-chat-sendbox-editor");
const bubbles = () => inChat(".app-message-bubble");
const messages = () => inChat(".app-chat-messages");
const rows = () => page.locator(".app-menu-chat-item");
const newest = () =>
  server.actions.messages(server.actions.chatNamed("客户端研发组")).at(-1)?.content ?? "";

test("a reply, a mention and a file can be sent", async () => {
  await expectFocus(editor());
  await pressUntil(page, "Shift+Tab", bubbles());
  await press(page, "ArrowUp", "Enter");
  await choose(page, "Reply");
  await expectFocus(editor());
  await page.keyboard.type("Thanks @tom");
  await page.getByRole("option", { name: "Tom Becker" }).waitFor();
  await press(page, "Enter", "Enter");
  await expect.poll(newest).toMatch(/^Thanks \[@Tom Becker\]/);

  await pressUntil(page, "Shift+Tab", inChat(".app-chat-sendbox-btn-file"));
  await press(page, "Enter");
  await expect.poll(newest).toContain("notes.txt");
  await expectMarkedFocus(page);
});

test("when the focused element disappears, a neighbouring element gets the focus", async () => {
  await pressUntil(page, "Shift+Tab", bubbles());
  await pressUntil(page, "ArrowDown", bubbles().filter({ hasText: "notes.txt" }));
  await press(page, "Enter");
  await choose(page, "Recall");
  await expectFocus(messages());
  await press(page, "PageUp", "PageUp");
  await pressUntil(page, "Tab", inChat(".app-message-list-scroll-btn"));
  await press(page, "Enter");
  await expectFocus(messages());

  await pressUntil(page, "Shift+Tab", rows());
  await press(page, "End", "ArrowUp");
  const id = await page.evaluate(() => document.activeElement?.id);
  await press(page, "Shift+F10");
  await choose(page, "Remove from recent chats");
  await page.locator(`[id="${id}"]`).waitFor({ state: "detached" });
  await expectFocus(rows());
  await expectMarkedFocus(page);
});

test("dialogs have a visible focus, and return it when they close", async () => {
  const user = page.locator(".app-nav-user > a");
  await pressUntil(page, "Tab", user);
  for (const item of ["Language", "Settings", "About"]) {
    await press(page, "Enter");
    await choose(page, item);
    await expectFocus(page.locator(".modal"));
    await press(page, "Tab", "Shift+Tab", "Escape");
    await expectFocus(user);
  }
});

test("a quote leads to its message, and the history and a picture open in windows", async () => {
  await pressUntil(page, "Tab", messages());
  await pressUntil(page, "Tab", inChat(".app-message-replied-source").last());
  await press(page, "Enter");
  await expectFocus(bubbles().filter({ hasText: "releases/8.2" }));

  await pressUntil(page, "Shift+Tab", rows());
  await pressUntil(page, "ArrowDown", rows().filter({ hasText: "Design" }));
  await press(page, "Enter");
  await expectFocus(editor());
  await pressUntil(page, "Shift+Tab", inChat("[data-id=chat-history]"));
  await press(page, "Enter");
  const history = await application.page("chathistory");
  await expectFocus(history.getByPlaceholder("Search history"));
  await expectMarkedFocus(history);
  await pressUntil(page, "Tab", bubbles());
  await pressUntil(
    page,
    "ArrowUp",
    inChat(".app-message-bubble:has(> .app-message-content-media)"),
  );
  await press(page, "Enter");
  await choose(page, "View picture");
  await expect.poll(() => page.evaluate(() => window.$getAllChildWindow?.().length)).toBe(2);
});

test("an app that opens or closes passes the focus on to the tab of the shown one", async () => {
  await page.evaluate(() => {
    location.hash = "#/exts";
  });
  const tab = page.locator(".app-exts-tab.active");
  await pressUntil(page, "Tab", page.locator(".app-home-grid > a", { hasText: "Themes" }));
  await press(page, "Enter");
  await expectFocus(tab.filter({ hasText: "Themes" }).locator("> a"));
  await press(page, "Tab", "Enter");
  await expectFocus(tab.filter({ hasText: "Apps" }).locator("> a"));
});
