/** The life of a group, from its avatar to its next owner, in the windows of two members. */
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { logInAs, openChat } from "./harness/main-window";

const GROUP = "release-team";
const ROBIN = 5;

let server: DevServer;
let mia: Page;
let tom: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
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
const dialog = (page: Page) => page.locator(".display.modal.in").last();

async function confirm(page: Page): Promise<void> {
  const id = await dialog(page).getAttribute("id");
  await dialog(page).locator(".action-submit").click();
  await page.locator(`[id="${id}"].in`).waitFor({ state: "detached" });
}

const open = (page: Page, gid: string) => openChat(page, gid, "groups");

async function listActions(page: Page): Promise<string[]> {
  await view(page).locator('[data-id="chat-more"]').click();
  await page.locator(".contextmenu.in").waitFor();
  return page.getByRole("menuitem").allInnerTexts();
}

/** Opens the menu again until it has the action, because changes reach each member separately. */
const waitForAction = (page: Page, action: string) =>
  waitFor(`the action "${action}"`, async () => {
    if ((await listActions(page)).includes(action)) return true;
    await page.keyboard.press("Escape");
    await page.locator(".contextmenu").waitFor({ state: "detached" });
    return false;
  });

async function choose(page: Page, action: string): Promise<void> {
  await waitForAction(page, action);
  await page.getByRole("menuitem", { name: action, exact: true }).click();
}

test("Tom immediately sees Mia's changes to their group", async () => {
  const members = [1, 2, ROBIN];
  server.actions.ask("mia", "chatcreate", [GROUP, "Release", "group", members, 0, false]);
  for (const page of [mia, tom]) {
    // Categories are only expanded for a group that exists when their list opens.
    await waitFor("the group", () => page.evaluate((gid) => $chatsStore.hasCacheItem(gid), GROUP));
    await open(page, GROUP);
  }
  const avatar = tom.locator(`.app-menu-chat-item[data-gid="${GROUP}"] .app-chat-avatar`);
  const locked = (text: string) => view(tom).locator(".app-chat-locked").getByText(text).waitFor();

  await choose(mia, "Change group picture");
  await dialog(mia).getByRole("radio", { name: "Picture" }).check();
  await dialog(mia)
    .locator("#file-upload-button")
    .setInputFiles(join("media", "img", "logo.png"));
  await dialog(mia).getByRole("slider").waitFor();
  await confirm(mia);
  await confirm(mia);
  await avatar.locator('img[src*="/backend/image/"]').waitFor();

  await choose(mia, "Change group picture");
  await dialog(mia).getByRole("radio", { name: "Text" }).check();
  await dialog(mia).getByRole("textbox").fill("R🚀");
  await confirm(mia);
  await avatar.getByText("R").waitFor();

  await choose(mia, "Group settings");
  await dialog(mia).getByRole("combobox").selectOption("whitelist");
  await dialog(mia).getByText("Robin").click();
  await confirm(mia);
  await locked("You can’t post here");

  await mia.locator(`.app-menu-chat-item[data-gid="${GROUP}"]`).click({ button: "right" });
  await mia.getByRole("menuitem", { name: "Add to category" }).click();
  await dialog(mia).getByRole("radio", { name: "New category" }).check();
  await dialog(mia).getByRole("textbox").fill("Launch");
  await mia.keyboard.press("Enter");
  const category = mia.locator(".group-list", { hasText: "Launch (1)" }).last();
  await category.locator(".app-menu-chat-item").getByText("Release").waitFor();

  await view(mia).locator(".app-chat-sendbox-btn-bulletin").click();
  await confirm(mia);
  await view(mia).locator(".app-chat-sendbox-editor").click();
  await mia.keyboard.type("Code freeze on Friday");
  await mia.keyboard.press("Enter");
  await view(tom).locator(".app-chat-bulletin").getByText("Code freeze on Friday").waitFor();

  await choose(mia, "Archive");
  await confirm(mia);
  await locked("archived");
  await choose(mia, "Unarchive");
  await locked("You can’t post here");
  await choose(mia, "Group settings");
  await dialog(mia).getByRole("combobox").selectOption("all");
  await confirm(mia);

  const old = server.actions.chatNamed("项目周会");
  await open(tom, old);
  await view(tom).locator(".app-chat-sendbox-editor").click();
  await tom.keyboard.type("half a sen");
  await open(mia, old);
  await choose(mia, "Merge into…");
  await dialog(mia).getByRole("combobox").fill("Release");
  await confirm(mia);
  for (const page of [mia, tom]) {
    await view(page).locator(".app-chat-title").getByText("Release").waitFor();
  }
  await view(tom).locator(".app-chat-sendbox-editor").getByText("half a sen").waitFor();

  await choose(mia, "Hand over group");
  await dialog(mia).getByText("Tom Becker").click();
  await dialog(mia).getByRole("button", { name: "OK" }).click();
  await waitForAction(tom, "Disband group");
  await tom.keyboard.press("Escape");
  expect(server.control.wrong()).toEqual([]);
});

test("avatars and archiving aren't offered with an older server", async () => {
  const older = await startDevServer({ port: 0, version: "6.4" });
  try {
    await logInAs(tom, older, "mia");
    await open(tom, older.actions.chatNamed("新人问答"));
    const actions = await listActions(tom);
    expect(actions).toEqual(expect.arrayContaining(["Group settings", "Merge into…"]));
    expect(actions).not.toContain("Change group picture");
    expect(actions).not.toContain("Archive");
  } finally {
    await older.stop();
  }
});
