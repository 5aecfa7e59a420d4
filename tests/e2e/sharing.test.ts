/** Somebody in a large company passes on what they read. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { tabTo } from "./harness/main-window";

declare global {
  var $chatsStore: typeof import("@/core/im/chats-store").chatsStore;
}

interface Person {
  readonly account: string;
  readonly realname: string;
}

const COLLEAGUE = 41_000;
const TOM = "1&2";
const PICTURE =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let server: DevServer;
let mia: Page;
/** The gids of the group that she reads, and of the one that gets something. */
let source: string;
let target: string;

beforeAll(async () => {
  server = await startDevServer({ port: 0, people: 50_000 });
  source = server.actions.chatNamed("客户端研发组");
  target = server.actions.chatNamed("Design");
  ({ page: mia } = await startClient(server));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
});

const chat = () => mia.locator(".app-chat:not(.hidden)");
const bubble = (id: number) => chat().locator(`.app-message-bubble[data-id="${id}"]`);
/** Not one that is disappearing. */
const dialog = () => mia.locator("[role=dialog].in");
const listChats = () => mia.evaluate(() => $chatsStore.getAllChats(false).map(({ gid }) => gid));

/** Has messages of all kinds written in the group, and answers their ids. */
function writeAll(): readonly number[] {
  const file = server.actions
    .messages(source)
    .findLast(({ contentType }) => contentType === "file");
  const kinds = [
    ["plain", "List<String> a;"],
    ["code", JSON.stringify({ lang: "java", code: "  if (a < b)" })],
    ["image", JSON.stringify({ type: "base64", name: "dot.png", content: PICTURE })],
    ["file", file?.content ?? ""],
    ["emotion", JSON.stringify({ type: "emoji", content: ":grinning:" })],
  ] as const;
  return kinds.map(
    ([contentType, content]) => server.actions.write("tom", source, content, { contentType }).id,
  );
}

/** Begins with the first message, and ticks the others. */
async function choose([first = 0, ...others]: readonly number[]): Promise<void> {
  await bubble(first).click({ button: "right" });
  await mia.getByRole("menuitem", { name: "Select several" }).click();
  for (const id of others) await bubble(id).click();
}

async function pick(name: string, result: string): Promise<void> {
  await mia.waitForFunction(() => document.activeElement?.matches("[role=dialog].in input"));
  await mia.keyboard.type(name);
  await mia.keyboard.press("Enter");
  const chosen = mia.locator(".app-chats-select-modal section").last();
  await chosen.getByText(result, { exact: true }).waitFor();
  await mia.keyboard.press("Escape");
}

test("messages of all kinds can be copied completely and forwarded in their order, however they were selected", async () => {
  await mia.locator(`.app-menu-chat-item[data-gid="${source}"]`).click();
  const ids = writeAll();
  await bubble(ids.at(-1) ?? 0).waitFor();
  const mixed = [3, 0, 4, 2, 1].map((place) => ids[place] ?? 0);
  await choose(mixed);
  await mia.getByRole("button", { name: "Copy", exact: true }).click();
  const { fileName, ...copied } = await mia.evaluate(() => ({
    text: shellAPI.clipboardReadText(),
    html: shellAPI.clipboardReadHTML(),
    fileName: document.querySelector(".app-message-content-file .title")?.textContent,
  }));
  expect(copied.text.split("\n")).toEqual([
    ...["List<String> a;", "  if (a < b)", "dot.png", expect.stringMatching(/\w\.\w/), "😀"],
  ]);
  expect(copied.html).toContain(PICTURE);
  expect(copied.html).toContain("<code>  if (a &lt; b)</code>");
  expect(fileName).toBeTruthy();

  await choose(mixed);
  await mia.getByRole("button", { name: "Forward" }).click();
  await pick("tom b", "Tom Becker");
  await pick("desig", "Design");
  await tabTo(mia, ".app-dialog-action-buttons .primary");
  await mia.keyboard.press("Enter");
  await mia.getByText("Forwarded to 2 of your chats").waitFor();
  const original = server.actions.messages(source).slice(-5);
  const kindsOf = (cgid: string) =>
    server.actions
      .messages(cgid)
      .slice(-6)
      .map(({ contentType, content }) => [contentType, content]);
  for (const gid of [TOM, target]) {
    const [before, ...copies] = kindsOf(gid);
    expect(copies).toEqual(original.map(({ contentType, content }) => [contentType, content]));
    expect(before).not.toEqual(copies[0]);
  }
});

test("a colleague can be found among thousands with the keyboard, and Escape cancels", async () => {
  const [colleague] = server.actions.ask("mia", "usergetlist", [[COLLEAGUE]]) as Person[];
  if (!colleague) throw new Error("Nobody is there.");
  const before = await listChats();
  await choose(
    server.actions
      .messages(source)
      .slice(-1)
      .map(({ id }) => id),
  );
  await mia.getByRole("button", { name: "Forward" }).click();
  await pick(colleague.account, colleague.realname);
  await mia.keyboard.press("Escape");
  await dialog().waitFor({ state: "detached" });
  const added = (await listChats()).filter((gid) => !before.includes(gid));
  expect(added).toEqual([]);
  expect(server.control.wrong()).toEqual([]);
});

test("forwarding without a connection shows an error and has no effect", async () => {
  const [last] = server.actions.messages(TOM).slice(-1);
  await bubble(server.actions.messages(source).at(-1)?.id ?? 0).click({ button: "right" });
  await mia.getByRole("menuitem", { name: "Forward" }).click();
  await pick("tom b", "Tom Becker");
  server.control.refuseLogins(503);
  server.actions.cut();
  await waitFor("the lost line", () => mia.evaluate(() => !$profile.isUserOnline));
  await dialog().getByRole("button", { name: "OK" }).click();
  await mia.getByText("You’re offline, so messages can’t be sent.").waitFor();
  expect(server.actions.messages(TOM).at(-1)).toEqual(last);
});
