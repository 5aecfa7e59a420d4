/** What stands beside a chat, and how people come into a group and leave it. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startClient, stopClients } from "./harness/client";
import { openChat } from "./harness/main-window";

const PAIR = "1&2";

let server: DevServer;
let mia: Page;
let tom: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  [{ page: mia }, { page: tom }] = await Promise.all([
    startClient(server, "mia"),
    startClient(server, "tom"),
  ]);
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

const view = (page: Page) => page.locator(".app-chat:not(.hidden)");
const sidebar = (page: Page) => view(page).locator(".app-chat-sidebar");
const names = (page: Page) => sidebar(page).locator(".app-member-list-item .title");

test("a member invited from the sidebar appears in all windows, and greets the group", async () => {
  const gid = server.actions.chatNamed("项目周会");
  for (const page of [mia, tom]) {
    await openChat(page, gid);
    await view(page).locator("[data-id=chat-sidebar]").click();
    await names(page).first().waitFor();
  }
  const before = await names(tom).count();
  await sidebar(mia).getByText("Invite members").click();
  const picker = mia.getByRole("dialog");
  await picker.locator("input[type=text], input[type=search]").first().fill("robin");
  await mia.keyboard.press("Enter");
  await picker.getByText("(1)").waitFor();
  await picker.getByRole("button", { name: "OK" }).click();
  for (const page of [mia, tom]) await names(page).getByText("Robin").waitFor();
  expect(await names(tom).count()).toBe(before + 1);
  await view(tom).getByText("thanks for adding me").waitFor();
});

test("clicking a file shows its message", async () => {
  await openChat(mia, server.actions.chatNamed("资料共享"));
  await view(mia).locator("[data-id=chat-sidebar]").click();
  await sidebar(mia).getByRole("tab", { name: "Files" }).click();
  const file = sidebar(mia).locator(".app-file-list-item .title").last();
  const name = await file.innerText();
  await file.click();
  await view(mia).locator(".highlight-focus").getByText(name).waitFor();
});

test("a public group that the user has left can be joined again with its invitation", async () => {
  const gid = server.actions.chatNamed("新人问答");
  server.actions.write("mia", PAIR, `[Ask us](krt://confirmJoinPublicChat/${gid})`);
  const join = async () => {
    await openChat(tom, PAIR);
    await view(tom).getByRole("link", { name: "Ask us" }).click();
    await tom.getByRole("dialog").getByText("Join", { exact: true }).click();
    await tom.locator(`[id="chat-view-${gid}"]:not(.hidden)`).waitFor();
    await view(tom).locator(".app-chat-sendbox-editor").waitFor();
  };
  await join();
  await view(tom).locator("[data-id=chat-more]").click();
  await tom.getByRole("menuitem", { name: "Leave group" }).click();
  await tom.getByRole("dialog").getByRole("button", { name: "Leave group" }).click();
  await tom.locator(`[id="chat-view-${gid}"]:not(.hidden)`).waitFor({ state: "detached" });
  await join();
});
