/** Mentioning colleagues in a message. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startClient, stopClients } from "./harness/client";

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  ({ page } = await startClient(server));
  await page.locator(".app-menu-chat-item", { hasText: "客户端研发组" }).click();
  await page.waitForFunction(() => document.activeElement?.matches(".app-chat-sendbox-editor"));
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

const people = () => page.locator("[role=option]").allInnerTexts();
const typed = () => page.locator(".app-chat:not(.hidden) .app-chat-sendbox-editor").innerText();

test("typing @ offers everyone and recent senders; typing a name searches the company", async () => {
  await page.keyboard.type("Hi @");
  await expect.poll(people).toContain("Tom Becker");
  expect((await people())[0]).toContain("everyone");
  await page.keyboard.type("tom");
  await expect.poll(people).toEqual(["Tom Becker"]);
  await page.keyboard.press("Enter");
  await page.keyboard.type("please look");
  await page.keyboard.press("Enter");
  await page.getByText("Hi @Tom Becker please look", { exact: true }).waitFor();
  // The message is shown before the server has stored it.
  const group = server.actions.chatNamed("客户端研发组");
  const sent = () => server.actions.messages(group).at(-1)?.content;
  await expect.poll(sent).toBe("Hi [@Tom Becker](@#2) please look");
  expect((await typed()).trim()).toBe("");
});

test("the link in the list opens the members of the chat, and selected names are inserted", async () => {
  // The field isn't empty if the previous test has failed.
  await page.keyboard.press("Control+A");
  await page.keyboard.type("@");
  await page.locator(".app-mention-suggest-panel a", { hasText: "More" }).click();
  const dialog = page.locator(".modal");
  await dialog.getByText("Jonas Weber").click();
  await dialog.locator(".action-submit").click();
  await expect.poll(async () => (await typed()).trim()).toBe("@Jonas Weber");
});
