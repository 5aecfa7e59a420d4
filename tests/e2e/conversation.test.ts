/** Two people in two windows write, drop files, paste and hand over a group, without losing anything. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";
import { dropFiles } from "./harness/main-window";

declare global {
  var $chatsStore: typeof import("@/core/im/chats-store").chatsStore;
}

const PAIR = "1&2";
const BOT = "1&tavobot";
/** Milliseconds after which a hidden chat view is removed. */
const VIEW_LIFE = 3000;
const PICTURE =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let server: DevServer;
let mia: Page;
let tom: Page;
/** Where files for uploads can be created. */
let folder: string;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  const config = { ui: { "chat.cacheLife": `${VIEW_LIFE}ms` } };
  [
    {
      page: mia,
      application: { folder },
    },
    { page: tom },
  ] = await Promise.all([
    startClient(server, "mia", { config }),
    startClient(server, "tom", { config }),
  ]);
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

const chat = (page: Page) => page.locator(".app-chat:not(.hidden)");
const field = (page: Page) => chat(page).locator(".app-chat-sendbox-editor");
const typed = (page: Page) => field(page).innerText();

/** Clicks on a chat in the list and waits for its editor. */
async function open(page: Page, gid: string): Promise<void> {
  await page.locator(`.app-menu-chat-item[data-gid="${gid}"]`).click();
  const id = `chat-view-${gid.replace("&", "_")}`;
  await page.locator(`[id="${id}"]:not(.hidden)`).waitFor();
  await page.waitForFunction(() => document.activeElement?.matches(".app-chat-sendbox-editor"));
}

async function clear(page: Page): Promise<void> {
  await field(page).click();
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Delete");
}

/** Types lines into the editor and sends them. */
async function write(page: Page, ...lines: string[]): Promise<void> {
  for (const [index, line] of lines.entries()) {
    if (index > 0) await page.keyboard.press("Shift+Enter");
    await page.keyboard.type(line);
  }
  await page.keyboard.press("Enter");
}

/** The texts of the newest messages in a window. */
const read = async (page: Page, count: number) =>
  (await chat(page).locator(".app-message-bubble .app-message-content").allInnerTexts()).slice(
    -count,
  );

const newest = (count: number) =>
  server.actions
    .messages(PAIR)
    .slice(-count)
    .map(({ contentType, content }) => [contentType, content]);

test("somebody who reads older messages stays there when hundreds were missed", async () => {
  const gid = server.actions.chatNamed("代码评审");
  await open(mia, gid);
  const rows = chat(mia).locator(".app-message-item[id]");
  const oldest = await rows.first().getAttribute("id");
  // The messages can't be scrolled before that.
  await chat(mia).locator(".app-chat-messages .scroll-list-scrollbar").waitFor();
  await mia.keyboard.press("Home");
  await expect.poll(() => rows.first().getAttribute("id")).not.toBe(oldest);
  await chat(mia).locator(".app-chat-messages.is-scrolling").waitFor({ state: "detached" });
  const findTop = async () => (await chat(mia).locator(`#${oldest}`).boundingBox())?.y;
  const top = await findTop();
  server.actions.cut("mia");
  for (let number = 0; number < 300; number++) server.actions.write("tom", gid, `No. ${number}`);
  await chat(mia).locator(".app-message-list-scroll-btn", { hasText: "99+" }).waitFor();
  await expect.poll(findTop).toBe(top);
});

test("text, a picture within text, an emoji and code arrive once and in order", async () => {
  await open(mia, PAIR);
  await open(tom, PAIR);
  await mia.keyboard.type("First");
  await chat(tom).locator(".app-chat-title").getByText("typing").waitFor();
  await mia.keyboard.press("Shift+Enter");
  await mia.keyboard.type("line <b>2</b>");
  await mia.evaluate((url) => shellAPI.clipboardWriteImageFromDataURL(url), PICTURE);
  await mia.keyboard.press("Control+V");
  await write(mia, "after it");
  await write(mia, "😀");
  await chat(mia).locator(".app-chat-sendbox-btn-code").click();
  await mia.waitForFunction(() => document.activeElement?.matches("textarea"));
  await mia.keyboard.type("x < 1");
  await mia.locator(".app-chat-code-dialog .action-submit").click();
  await waitFor("all messages", () => newest(1)[0]?.[0] === "code");
  expect(newest(5)).toEqual([
    ["plain", "First\nline <b>2</b>"],
    ["image", expect.stringContaining("data:image/png")],
    ["plain", "after it"],
    ["emotion", expect.stringContaining(":grinning:")],
    ["code", expect.stringContaining("x < 1")],
  ]);
  for (const page of [mia, tom]) {
    await expect
      .poll(() => read(page, 5))
      .toEqual(["First\nline <b>2</b>", "", "after it", "", expect.stringContaining("x < 1")]);
  }
});

test("after a click in the messages, text goes to the send box, and all messages can be copied", async () => {
  await open(mia, PAIR);
  server.actions.write("tom", PAIR, "quotable");
  const message = chat(mia).getByText("quotable", { exact: true });
  await mia.keyboard.type("Did you mean");
  await message.dblclick();
  // The middle is beside the buttons.
  await chat(mia).locator(".app-chat-sendbox-toolbar").click();
  await mia.keyboard.press("Control+C");
  await mia.keyboard.type(" this: ");
  await message.click();
  await mia.keyboard.press("Control+V");
  await expect.poll(() => typed(mia)).toBe("Did you mean this: quotable");
  await clear(mia);
  await message.click();
  await mia.keyboard.press("Control+A");
  await mia.keyboard.press("Control+C");
  await expect
    .poll(() => mia.evaluate(() => shellAPI.clipboardReadText()))
    .toMatch(/\n.*quotable/s);
});

test("a malicious message has no effect, but its links can be clicked", async () => {
  await open(mia, PAIR);
  const attack = "document.title = 'attacked'";
  const text = [
    `<script>${attack}</script><img src="x" onerror="${attack}">`,
    `<a href="javascript:${attack}">script</a>`,
    "[command](!showAlert/attacked)",
    "[second](krt://setRoute/chats|showAlert/attacked)",
    "[answer](krt://sendContentToServerBySendbox/I%20quit)",
    "```\nx < 1\n```",
  ];
  const { id } = server.actions.write("tom", PAIR, text.join("\n\n"), { contentType: "text" });
  const message = chat(mia).locator(".app-message-bubble").last();
  for (const link of ["script", "command", "second", "answer"]) {
    await message.getByText(link, { exact: true }).click();
  }
  // Bots offer answers as such links. They fill the editor, but don't send anything.
  await expect.poll(() => typed(mia)).toBe("I quit");
  await message.locator(".btn-copy-code").click();
  await waitFor("the code", () =>
    mia.evaluate(() => shellAPI.clipboardReadText().trim() === "x < 1"),
  );
  expect(await mia.title()).not.toContain("attacked");
  expect(await mia.getByText("attacked", { exact: true }).count()).toBe(0);
  expect(server.actions.messages(PAIR).at(-1)?.id).toBe(id);
  await clear(mia);
});

test("answers to the bot's form are added to the typed text, and only sent by the user", async () => {
  await open(mia, BOT);
  await write(mia, "form");
  const link = chat(mia).getByText("Ask for a day off").last();
  await link.waitFor();
  await mia.keyboard.type("Hello");
  await link.click();
  const form = mia.getByRole("dialog");
  await form.getByLabel("Day").fill("2031-05-06");
  await form.getByLabel("Reason").fill("a trip");
  await mia.keyboard.press("Enter");
  const { id } = server.actions.messages(BOT).at(-1) ?? {};
  const answers = `Hello day-off day=2031-05-06&reason=a trip&messageId=${id}`;
  await expect.poll(() => typed(mia)).toBe(answers);
  expect(server.actions.messages(BOT).at(-1)?.id).toBe(id);
  await clear(mia);
});

test("a dropped file is sent after a confirmation", async () => {
  await open(mia, PAIR);
  const path = join(folder, "Plan <b>.pdf");
  writeFileSync(path, "a plan");
  await dropFiles(mia, path);
  const dialog = mia.locator(".modal");
  await dialog.getByText("Plan <b>.pdf").waitFor();
  await dialog.locator(".action-submit").click();
  await chat(tom).getByText("Plan <b>.pdf").waitFor();
});

test("messages written while offline can be sent on request, and arrive once", async () => {
  await open(mia, PAIR);
  await open(tom, PAIR);
  const letIn = server.control.rules.add({ on: "serverInfo", do: "status", code: 503 });
  await mia.keyboard.type("half a sent");
  server.actions.cut();
  const isOffline = () => $profile.user?.isOnline === false;
  for (const page of [mia, tom]) await page.waitForFunction(isOffline);
  await write(mia, "ence");
  await write(tom, "anybody there?");
  const failures = (page: Page) => chat(page).locator(".app-message-status.is-send-failed");
  for (const page of [mia, tom]) await failures(page).waitFor();
  await mia.keyboard.type("not sent yet");
  letIn();
  for (const page of [mia, tom]) {
    await page.waitForFunction(() => $profile.user?.isOnline);
    await failures(page).locator("a").first().click();
    await failures(page).waitFor({ state: "detached" });
  }
  expect(await typed(mia)).toBe("not sent yet");
  await clear(mia);
  for (const page of [mia, tom]) {
    await expect
      .poll(async () => (await read(page, 2)).sort())
      .toEqual(["anybody there?", "half a sentence"]);
  }
});

test("drafts in twelve chats are restored, also after their views were removed", async () => {
  const gids = await mia
    .locator(".app-menu-chat-item")
    .evaluateAll((rows) => rows.map((row) => (row as HTMLElement).dataset.gid ?? ""));
  const writable = await mia.evaluate(
    (all) =>
      all
        .filter((gid) => {
          const one = $chatsStore.peekCacheItem(gid);
          return one && $profile.user && !one.isReadonly($profile.user);
        })
        .slice(0, 12),
    gids,
  );
  expect(writable).toHaveLength(12);
  for (const [index, gid] of writable.entries()) {
    await open(mia, gid);
    await mia.keyboard.type(`#${index}`);
  }
  await waitFor(
    "the views to be given up",
    async () => (await mia.locator(".app-chat").count()) < 3,
  );
  for (const [index, gid] of writable.entries()) {
    await open(mia, gid);
    expect(await typed(mia)).toBe(`#${index}`);
    await clear(mia);
  }
});

test("text that can't be sent stays in the send box, also while the chat is closed", async () => {
  const gid = server.actions.chatNamed("代码评审");
  await open(mia, gid);
  const setSpeakers = (list: string) =>
    mia.evaluate(
      ([id, committers]) => {
        const one = $chatsStore.peekCacheItem(id);
        one?.$set("committers", committers);
        if (one) $chatsStore.store(one, { putToDatabase: false });
      },
      [gid, list] as const,
    );
  // The right to write ends when Enter is pressed, before the send box can disappear.
  await mia.evaluate((id) => {
    const refuse = ({ key, shiftKey }: KeyboardEvent) => {
      if (key !== "Enter" || shiftKey) return;
      removeEventListener("keydown", refuse, true);
      $chatsStore.peekCacheItem(id)?.$set("committers", "nobody");
    };
    addEventListener("keydown", refuse, true);
  }, gid);
  await write(mia, "one", "two");
  const refusal = mia.locator(".messager", { hasText: "post" });
  await refusal.getByRole("button", { name: "Close" }).click();
  await setSpeakers("");
  await expect.poll(() => typed(mia)).toBe("one\ntwo");
  await setSpeakers("nobody");
  await field(mia).waitFor({ state: "detached" });
  await setSpeakers("");
  await expect.poll(() => typed(mia)).toBe("one\ntwo");
  await mia.keyboard.press("Enter");
  await waitFor("the message", () => server.actions.messages(gid).at(-1)?.content === "one\ntwo");
});

test("the owner can hand over a group to a selected member, and both see the change", async () => {
  const gid = server.actions.chatNamed("项目周会");
  const handOver = (page: Page) => page.getByRole("menuitem", { name: "Hand over group" });
  const openMenu = async (page: Page) => {
    await page.evaluate((id) => {
      location.hash = `#/chats/recents/${id}`;
    }, gid);
    await chat(page).locator(".app-chat-title").getByText("项目周会").waitFor();
    await chat(page).locator("[data-id=chat-more]").click();
    await page.getByRole("menuitem", { name: "Mute", exact: true }).waitFor();
  };
  await openMenu(mia);
  await handOver(mia).click();
  const dialog = mia.getByRole("dialog");
  await mia.waitForFunction(() => document.activeElement?.matches(".modal input"));
  await mia.keyboard.type("tom");
  await mia.keyboard.press("Enter");
  await dialog.getByRole("radio", { name: "Tom Becker", checked: true }).waitFor();
  await dialog.getByRole("button", { name: "OK" }).click();
  await mia.waitForFunction((id) => $chatsStore.peekCacheItem(id)?.ownedBy === "tom", gid);
  await openMenu(tom);
  await handOver(tom).waitFor();
  await openMenu(mia);
  expect(await handOver(mia).count()).toBe(0);
});
