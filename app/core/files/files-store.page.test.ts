import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { registerCommand } from "@/core/commander";
import { createAndOpenDatabase, db, waitDBNotBusy } from "@/core/db";
import { putCommonDataItem } from "@/core/db/common-data";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { FileData } from "./file-data";
import { endTransfers } from "./file-rtc-actions";
import { dismissUploadFailedFile, downloadFile, uploadFile } from "./files-network";
import { filesStore, getFileData } from "./files-store";

setDebugLogLevel(0);

interface About {
  readonly cgid?: string;
  readonly contentType?: string;
  readonly deleted?: boolean;
  readonly [field: string]: unknown;
}

/** Returns a message with a file. By default, both have the same id. */
const carry = (id: number, { cgid = "a", contentType = "file", deleted, ...file }: About = {}) => ({
  ...{ id, index: id, cgid, contentType, deleted, user: 2, gid: `m${id}`, date: id * 1e9 },
  content: JSON.stringify({ id, gid: `f${id}`, name: `${id}.txt`, send: true, ...file }),
});

const store = async (...messages: readonly object[]): Promise<void> => {
  chatMessagesStore.store(messages.map((message) => ({ ...message })));
  chatMessagesStore.channel.publishNow([]);
  await chatMessagesStore.unsaved.flush();
};

const namesOf = (files: readonly FileData[]) => files.map(({ name }) => name);

beforeEach(async () => {
  await enter();
  list({ gid: "a" }, { gid: "b" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("the files of messages are available until the message is recalled", async () => {
  await store(carry(1), carry(2), carry(3, { contentType: "image" }), carry(4, { cgid: "b" }));
  expect(namesOf(filesStore.getChatFiles("a"))).toEqual(["2.txt", "1.txt"]);
  const file = getFileData("f2");
  await store(carry(2, { deleted: true }));
  expect(namesOf(filesStore.getChatFiles("a"))).toEqual(["1.txt"]);
  expect(file?.remoteUrl).toBeNull();
});

test("recalling a forwarded file doesn't affect the original one", async () => {
  const copy = { ...carry(2, { cgid: "b" }), content: carry(1).content };
  await store(carry(1), copy);
  await store({ ...copy, deleted: true });
  expect(namesOf(filesStore.getChatFiles("a"))).toEqual(["1.txt"]);
  await store(carry(1, { deleted: true }));
  expect(getFileData("f1")?.remoteUrl).toBeNull();
});

test.each<[string, About]>([
  ["file", { name: "1.txt" }],
  ["name", { id: 1, name: "other.txt" }],
  ["content", { id: 1, name: "1.txt", type: "base64", content: "data:image/png;base64,AA==" }],
  ["lack of a file", { id: null, name: "1.txt" }],
])("a message can't replace another message's file by its own %s", async (_, about) => {
  await store(carry(1));
  const crafted = carry(2, { gid: "f1", ...about });
  await store(crafted);
  const read = () => {
    const file = filesStore.getMessageFile(chatMessagesStore.getMessage(1));
    return [file?.id, file?.name, file?.originFile];
  };
  expect(read()).toEqual([1, "1.txt", undefined]);
  expect(filesStore.getMessageFile(chatMessagesStore.getMessage(2))?.messageID).toBe(2);
  expect((await filesStore.loadChatFiles("a")).map(({ messageID }) => messageID)).toContain(1);
  await store({ ...crafted, deleted: true });
  expect(read()).toEqual([1, "1.txt", undefined]);
});

test("a message stores the path of its file's copy, and the record stays the same object", async () => {
  await store(carry(1));
  const file = getFileData("f1");
  file?.setCachePath("/tmp/1.txt");
  expect(chatMessagesStore.getMessage(1)?.cacheFilePath).toBe("/tmp/1.txt");
  await store(carry(1, { size: 9 }));
  expect(getFileData("f1")).toBe(file);
  expect([file?.size, file?.cachePath]).toEqual([9, "/tmp/1.txt"]);
});

/** Returns the first message's file as it is after a restart. */
async function restart(): Promise<FileData | null> {
  const { identify = "" } = filesStore;
  // Otherwise the path could be known from the message, and be saved after the restart.
  await waitDBNotBusy();
  filesStore.reset("");
  await filesStore.open(identify);
  const message = chatMessagesStore.getMessage(1);
  if (message) message.cacheFilePath = undefined;
  return filesStore.getMessageFile(message);
}

test("the path where the user saved a file is known after a restart, unless the file was deleted", async () => {
  await store(carry(1));
  const file = getFileData("f1");
  if (file) file.userSavePath = "/docs/1.txt";
  file?.setCachePath("/docs/1.txt");
  const again = await vi.waitFor(async () => {
    const found = await restart();
    expect(found?.cachePath).toBe("/docs/1.txt");
    return found;
  });
  // The file doesn't exist.
  expect(await again?.checkCachePath()).toBe(false);
  await vi.waitFor(async () => expect((await restart())?.cachePath).toBe(""));
});

test("the path of a file that the user sent is known after a restart", async () => {
  const sent = new File(["x"], "1.txt");
  Object.defineProperty(sent, "path", { value: "/docs/1.txt" });
  vi.spyOn(platform.modules.net, "uploadFile").mockResolvedValue({ id: 1 });
  await uploadFile({ file: sent, gid: "f1", cgid: "a" });
  await store(carry(1));
  await vi.waitFor(async () => expect((await restart())?.cachePath).toBe("/docs/1.txt"));
});

test("the window doesn't close without a question while a file is being sent", async () => {
  let finish = (_reply: object): void => {};
  const reply = new Promise<object>((resolve) => (finish = resolve));
  vi.spyOn(platform.modules.net, "uploadFile").mockReturnValue(reply);
  const sent = uploadFile({ file: new File(["x"], "1.txt"), gid: "f1", cgid: "a" });
  const ask = vi.fn(() => false);
  registerCommand("showConfirmCloseWithP2p", ask);
  expect(await endTransfers()).toBe(false);
  finish({ id: 1 });
  await sent;
  expect(await endTransfers()).toBe(true);
  expect(ask).toHaveBeenCalledOnce();
});

test("a file is saved at the chosen path, even if other downloads of it are running", async () => {
  await store(carry(1));
  const file = getFileData("f1");
  if (!file) throw new Error("There is no file.");
  const places: (string | null)[] = [];
  vi.spyOn(platform.modules.net, "downloadFile").mockImplementation(async (_, { userSavePath }) => {
    places.push(userSavePath ?? null);
    return file;
  });
  const downloads = [null, "/docs/1.txt", null].map((place) => {
    file.userSavePath = place;
    return downloadFile(file);
  });
  await Promise.all(downloads);
  expect(places).toEqual([null, "/docs/1.txt"]);
});

test("a file that is saved during a change of account isn't stored for the next one", async () => {
  await store(carry(1));
  const file = getFileData("f1");
  if (file) file.userSavePath = "/docs/1.txt";
  await leave();
  await createAndOpenDatabase("other");
  file?.setCachePath("/docs/1.txt");
  await putCommonDataItem("later", "", 1);
  expect(await db.database?.common?.count()).toBe(1);
});

test("a search also finds stored files that no view has loaded", async () => {
  const image = { contentType: "image" };
  await store(
    ...[carry(1, { name: "report.pdf" }), carry(2, { ...image, name: "report.png" })],
    ...[carry(3, { name: "notes.md" }), carry(4, { deleted: true }), carry(5, { cgid: "b" })],
    { ...carry(6, image), content: JSON.stringify({ type: "emoji", content: "smile" }) },
  );
  for (const key of filesStore.allKeys) filesStore.deleteCacheItem(key);
  expect(namesOf(await filesStore.loadChatFiles("a"))).toEqual(["notes.md", "report.pdf"]);
  expect(namesOf(await filesStore.loadChatFiles("a", "", 1, 1))).toEqual(["report.pdf"]);
  expect(namesOf(await filesStore.loadChatFiles(null, "Doc", 0, 0, false))).toEqual([
    ...["report.pdf", "notes.md", "5.txt"],
  ]);
  expect(namesOf(await filesStore.loadChatImages("a"))).toEqual(["report.png"]);
  const searched = ["", "   ", "report :image", ".md"].map((keys) => filesStore.searchFiles(keys));
  expect((await Promise.all(searched)).map(namesOf)).toEqual([
    ["5.txt", "notes.md", "report.png", "report.pdf"],
    [],
    ["report.png", "report.pdf"],
    ["notes.md"],
  ]);
});

test("a chat's list of files contains its code messages, each as a file of its own", async () => {
  const code = { contentType: "code", id: undefined, gid: undefined };
  await store(carry(1, { ...code, name: "a.ts" }), carry(2, { ...code, name: "b.ts" }), carry(3));
  const found = await filesStore.loadChatFiles("a", "", 0, 0, true, false, "code");
  expect(found.map(({ name, messageID, isInRemote }) => [name, messageID, isInRemote])).toEqual([
    ["b.ts", 2, false],
    ["a.ts", 1, false],
  ]);
});

test("a failed upload stays visible until the user dismisses it", async () => {
  const file = FileData.create(new File(["x"], "a.txt"));
  file.change({ gid: "own", cgid: "a" });
  filesStore.store(file);
  expect(filesStore.getChatUploadingFiles("a")).toEqual([file]);
  const heard = vi.fn();
  const id = filesStore.subscribe("own", heard);
  dismissUploadFailedFile("own");
  expect(filesStore.getChatUploadingFiles("a")).toEqual([]);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  filesStore.unsubscribe(id);
});
