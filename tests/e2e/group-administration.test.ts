/** The super administrator changes a group among thousands, and a member sees what concerns them. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";

const ROUTE = "#/exts/app/group";
const MIA = "林米娅";

let server: DevServer;
let admin: Page;
let mia: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0, groups: 5000 });
  [{ page: admin }, { page: mia }] = await Promise.all([
    startClient(server, "admin"),
    startClient(server, "mia"),
  ]);
  for (const page of [admin, mia]) await page.locator(".app-menu-chat-item").first().waitFor();
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

const table = () => admin.locator(".app-group-management");
const row = (text: string | RegExp) => table().locator("tbody tr", { hasText: text });
const dialog = () => admin.locator(".display.modal.in").last();
const confirm = () => dialog().locator(".action-submit").click();
const search = (text: string) => table().getByRole("textbox").fill(text);

async function choose(text: string | RegExp, action: string): Promise<void> {
  await row(text).click({ button: "right", position: { x: 20, y: 10 } });
  await admin.getByRole("menuitem", { name: action, exact: true }).click();
}

const ownChats = () => admin.evaluate(() => $chatsStore.getAllChats().map(({ gid }) => gid));
const isListedForMia = (name: string) =>
  waitFor(`Mia's group ${name}`, () =>
    mia.evaluate((one) => $chatsStore.getAllChats().some((chat) => chat.name === one), name),
  );

test("a group can be found among thousands, renamed, handed over, merged and archived", async () => {
  const before = await ownChats();
  await admin.evaluate((route) => {
    location.hash = route;
  }, ROUTE);
  await search("Design review 121");
  await choose(/review 121\D/, "Rename group");
  await dialog().getByRole("textbox").fill("Launch team");
  await confirm();
  await search("Launch team");

  await choose("Launch team", "Manage members");
  await table().getByRole("button", { name: "Add members" }).click();
  await dialog().getByRole("textbox").fill("mia");
  await dialog().locator("[role=checkbox]", { hasText: MIA }).click();
  await confirm();
  await isListedForMia("Launch team");
  await search("mia");
  await choose(MIA, "Make owner");
  await confirm();
  await row(MIA).getByRole("img", { name: "Owner" }).waitFor();
  await table().getByRole("button", { name: "Back" }).click();
  await row("Launch team").getByText(MIA).waitFor();

  await choose("Launch team", "Merge group");
  await dialog().getByRole("combobox").fill("Design review 143");
  await admin.getByRole("option").first().click();
  await confirm();
  await table().getByText("No groups found").waitFor();
  await isListedForMia("Design review 143");

  await search("Design review 143");
  await choose(/review 143\D/, "Archive");
  await row(/review 143\D/)
    .getByRole("img", { name: "Archived" })
    .waitFor();
  expect(await ownChats()).toEqual(before);
  expect(server.control.wrong()).toEqual([]);
});

test("if a page can't be loaded, the previous rows stay with their page number", async () => {
  await search("");
  const number = table().locator(".pager-number");
  await waitFor("all groups", async () => (await number.innerText()).endsWith("500"));
  server.control.rules.add({ on: "chatsearch", do: "drop", times: 1 });
  await table().getByRole("button", { name: "Next" }).click();
  await waitFor("the next page", async () => (await number.innerText()).startsWith("2"));
  server.actions.cut("admin");
  await admin.getByText("Couldn’t connect").waitFor();
  expect(await number.innerText()).toMatch(/^1/);
  expect(await row("").count()).toBe(10);
});

test("removing a member while the connection is lost shows an error, and then the current members", async () => {
  const notice = admin.getByText("Couldn’t connect");
  await notice.waitFor({ state: "detached" });
  await search("离职交接");
  await choose("离职交接", "Manage members");
  const last = table().locator(".app-group-management-members tbody tr").last();
  const name = await waitFor("the last member's name", () =>
    last.locator(".app-group-management-member > .text").innerText(),
  );
  server.control.rules.add({ on: "chatkick", do: "close", times: 1 });
  await last.locator("td").last().getByRole("button").click();
  await confirm();
  await notice.waitFor();
  await row(name).waitFor({ state: "detached" });
  await table().getByRole("button", { name: "Back" }).click();
});

test("only the super administrator can open the app", async () => {
  await mia.evaluate((route) => {
    location.hash = route;
  }, ROUTE);
  await mia.waitForURL(/#\/chats/);
});
