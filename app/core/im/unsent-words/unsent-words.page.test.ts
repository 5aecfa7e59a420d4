import "@/platform/testing/bridge";
import { Dexie } from "dexie";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { db, initUserDatabase } from "@/core/db";
import { saveWaitingRows } from "@/core/db/write-queue";
import { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { sendTextMessage } from "@/core/im/im-server/send-message";
import { enter, getChat, leave, list, ME, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { setDebugLogLevel } from "@/utils/debug";
import { type DraftContent, unsentWords } from ".";

setDebugLogLevel(0);
beforeEach(async () => {
  await initLang();
  await enter();
  list({ gid: "a" }, { gid: "b" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const { drafts } = unsentWords;
const line = (text: string) => ({ type: "paragraph", content: [{ type: "text", text }] });
const picture = {
  type: "image",
  attrs: { src: `data:image/png;base64,${"A".repeat(9)}`, alt: "" },
};

function openBox(gid: string) {
  let content: DraftContent = [];
  const box = {
    read: () => content,
    prepend: (given: DraftContent) => {
      content = [...given, ...content];
    },
  };
  drafts.attach(gid, box);
  const type = (...typed: DraftContent) => {
    content = typed;
    drafts.change(gid, box);
  };
  return { box, type };
}

/** Returns the saved rows of a type. */
async function readSaved(type: "Draft" | "DraftPicture" | "UnsentMessage"): Promise<unknown[]> {
  await unsentWords.unsaved.flush();
  return (await db.database?.common?.where({ type }).toArray()) ?? [];
}

test("a picture in a draft is saved once, however much is typed, and deleted with the draft", async () => {
  const { box, type } = openBox("a");
  type(picture, line("a"));
  const pictures = await readSaved("DraftPicture");
  expect(pictures).toHaveLength(1);
  type(picture, line("ab"));
  const text = JSON.stringify(await readSaved("Draft"));
  expect(text).toContain("ab");
  expect(text).not.toContain("AAA");
  expect(await readSaved("DraftPicture")).toEqual(pictures);
  drafts.detach("a", box);
  const next = openBox("a");
  expect(next.box.read()).toEqual([picture, line("ab")]);
  next.type();
  expect(await readSaved("Draft")).toEqual([]);
  expect(await readSaved("DraftPicture")).toEqual([]);
});

test("a sent draft is stored as an unsent message at the same time, until the server has received it", async () => {
  const { type } = openBox("a");
  type(line("hello"));
  expect(await readSaved("Draft")).toHaveLength(1);
  await saveWaitingRows();
  type();
  await sendTextMessage("hello", { gid: "a" });
  expect(await readSaved("Draft")).toEqual([]);
  expect(await readSaved("UnsentMessage")).toHaveLength(1);
  const [id = 0] = getChat("a").localMessagesList;
  const { gid } = chatMessagesStore.peekCacheItem(id) ?? {};
  const copy = { gid, id: 9, index: 1, user: ME, content: "hello", date: 1 };
  // Messages from other members can have the same gid.
  push("messageSend", { ...copy, id: 8, cgid: "b" });
  expect(await readSaved("UnsentMessage")).toHaveLength(1);
  push("messageSend", { ...copy, cgid: "a" });
  expect(await readSaved("UnsentMessage")).toEqual([]);

  // A crash now leaves the files as they were.
  unsentWords.files.unsaved.clear();
  const { identify = "" } = getCurrentUser() ?? {};
  await enter();
  await initUserDatabase(identify);
  list({ gid: "a" });
  expect(openBox("a").box.read()).toEqual([]);
});

test("if the database has lost its content, drafts and unsent messages are written again from memory", async () => {
  openBox("a").type(picture, line("begun"));
  await sendTextMessage("unsent", { gid: "b" });
  push("messageSend", { id: 7, gid: "x", index: 1, cgid: "a", user: 2, content: "hi", date: 1 });
  await saveWaitingRows();
  const { identify = "", db: library } = db.database ?? {};
  library?.close();
  await Dexie.delete(identify);
  push("messageSend", { id: 9, gid: "y", index: 2, cgid: "a", user: 2, content: "ho", date: 2 });
  await saveWaitingRows();
  await saveWaitingRows();
  expect(await db.messages?.toCollection().primaryKeys()).toEqual([7, 9]);
  expect(await db.chats?.toCollection().primaryKeys()).toEqual(expect.arrayContaining(["a", "b"]));
  const saved = [await readSaved("Draft"), await readSaved("DraftPicture")];
  expect(JSON.stringify(saved)).toMatch(/begun.*AAA/);
  expect(await readSaved("UnsentMessage")).toHaveLength(1);
});

test("drafts that didn't fit into a new database on a full disk are read from their files", async () => {
  openBox("a").type(line("fits"));
  openBox("b").type(line("doesn't fit"));
  await saveWaitingRows();
  await saveWaitingRows();
  const { identify = "" } = getCurrentUser() ?? {};
  await db.database?.common?.filter(({ key }) => key !== "a").delete();
  await enter();
  await initUserDatabase(identify);
  list({ gid: "a" }, { gid: "b" });
  expect(openBox("a").box.read()).toEqual([line("fits")]);
  expect(openBox("b").box.read()).toEqual([line("doesn't fit")]);
});

test("a draft that doesn't fit on the disk is kept when the same account logs in again", async () => {
  const { box, type } = openBox("a");
  type(line("saved"));
  await saveWaitingRows();
  const { identify = "", db: library } = db.database ?? {};
  const write = vi.spyOn(library ?? Dexie.prototype, "transaction");
  write.mockRejectedValue(new Error("The disk is full."));
  type(line("unsaved"));
  await saveWaitingRows();
  getCurrentUser()?.markUnverified();
  drafts.detach("a", box);
  await initUserDatabase(identify);
  expect(openBox("a").box.read()).toEqual([line("unsaved")]);
});

test.each([
  ["is back", false],
  ["logs in again and the browser's storage was emptied", true],
])(
  "drafts aren't written to the next account's database, and are available when the first one %s",
  async (_, isLost) => {
    const first = getCurrentUser()?.identify ?? "";
    openBox("a").type(picture, line("mine"));
    await sendTextMessage("unsent", { gid: "b" });
    const departing = drafts.depart("b", [line("leaving")]);
    await saveWaitingRows();
    await saveWaitingRows();
    await enter();
    if (isLost) {
      await Dexie.delete(first);
      localStorage.clear();
    }
    list({ gid: "a" }, { gid: "b" });
    drafts.giveBack([departing], departing.content);
    drafts.arrive(departing);
    expect(openBox("a").box.read()).toEqual([]);
    expect([await readSaved("Draft"), await readSaved("UnsentMessage")]).toEqual([[], []]);
    await leave();
    if (isLost) {
      // The next start ends in a crash, before the files are copied into the database.
      await initUserDatabase(first);
      unsentWords.unsaved.clear();
      await enter();
      await leave();
    }

    await initUserDatabase(first);
    list({ gid: "a" }, { gid: "b" });
    expect(openBox("a").box.read()).toEqual([picture, line("mine")]);
    expect(openBox("b").box.read()).toEqual([line("leaving")]);
    expect(getChat("a").draft).toBe(lang.string("chat.message.type.image"));
    await chatMessagesStore.catchUp.run();
    const [id = 0] = getChat("b").localMessagesList;
    expect(chatMessagesStore.peekCacheItem(id)).toMatchObject({
      content: "unsent",
      isSendFailed: true,
    });
    // The next start reads them from the database.
    expect(await readSaved("Draft")).toHaveLength(2);
    expect(await readSaved("UnsentMessage")).toHaveLength(1);
    // New messages get higher ids, so that they are shown below the restored one.
    expect(new ChatMessage().id).toBeGreaterThan(id);
  },
);
