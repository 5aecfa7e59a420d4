import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { setDebugLogLevel } from "@/utils/debug";
import { SavedFiles } from ".";

setDebugLogLevel(0);

/** Returns a message with a file of the same id. */
const carry = (
  id: number,
  name: string,
  { file, ...message }: RawValues & { file?: object } = {},
) => ({
  ...{ id, index: id, cgid: "a", contentType: "file", user: 2, gid: `m${id}`, date: id * 1e9 },
  content: JSON.stringify({ id, gid: `f${id}`, name, send: true, ...file }),
  ...message,
});

const save = async (...messages: readonly object[]): Promise<void> => {
  chatMessagesStore.store(messages.map((message) => ({ ...message })));
  await chatMessagesStore.unsaved.flush();
};

let saved: SavedFiles;
const onChange = vi.fn();

beforeEach(async () => {
  await enter();
  list({ gid: "a" }, { gid: "b" });
  saved = new SavedFiles(onChange);
});
afterEach(async () => {
  saved.close();
  await leave();
});

async function ask(search = "", type = "", limit = 200): Promise<string> {
  const found = await saved.find({ search, type }, limit, () => true);
  return found ? [found.count, ...found.files.map(({ name }) => name)].join(" ") : "nothing yet";
}

test("files are found by type, name, extension, chat and sender", async () => {
  const image = { contentType: "image" };
  await save(
    carry(1, "Contract.PDF", { user: 3 }),
    carry(2, "IMG_1.JPG", image),
    carry(3, "contract", { cgid: "b" }),
    carry(4, "film.mp4"),
    carry(5, "setup.exe"),
    carry(6, "smile", { ...image, file: { type: "emoji" } }),
    carry(7, "recalled.txt", { deleted: true }),
    carry(8, "Contract.PDF", { cgid: "b", file: { id: 1, gid: "f1" } }),
    carry(9, "photo.png"),
    { ...carry(10, ""), contentType: "plain", content: "contract" },
  );
  await saved.read();
  const answers = await Promise.all([
    ...[ask(), ask("", "doc"), ask("", "image"), ask("", "program"), ask("", "other")],
    ...[ask("", "img"), ask("contract"), ask(".pdf"), ask(" :doc "), ask("#b .pdf", "doc")],
    ...[ask("contract", "other"), ask("", "", 1), ask("nowhere")],
  ]);
  expect(answers).toEqual([
    "6 photo.png Contract.PDF setup.exe film.mp4 contract IMG_1.JPG",
    ...["1 Contract.PDF", "2 photo.png IMG_1.JPG", "1 setup.exe"],
    ...["1 contract", "1 IMG_1.JPG", "2 contract Contract.PDF", "1 Contract.PDF"],
    ...["1 Contract.PDF", "1 Contract.PDF", "1 contract", "6 photo.png", "0"],
  ]);
});

test("the list follows saved, changed and recalled messages, also while it is loading", async () => {
  await save(carry(1, "1.txt"), carry(2, "2.txt"));
  const reading = saved.read();
  await save(carry(3, "3.txt"), carry(2, "2.txt", { deleted: true }));
  await reading;
  expect(await ask()).toBe("2 3.txt 1.txt");
  onChange.mockClear();
  await save({ ...carry(4, ""), contentType: "plain", content: "hello" }, carry(5, "5.txt"));
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce());
  expect(await ask()).toBe("3 5.txt 3.txt 1.txt");
});

test("the newest files are loaded first, and the order is correct", async () => {
  // Files and pictures are read separately, and one kind can be much rarer.
  const messages = Array.from({ length: 2500 }, (_, place) =>
    carry(place + 1, `${place + 1}.png`, { contentType: place % 50 ? "file" : "image" }),
  );
  await save(...messages);
  const early: string[] = [];
  onChange.mockImplementationOnce(async () => {
    early.push(await ask("", "", 3), await ask("1"));
  });
  await saved.read();
  await vi.waitFor(() => expect(early).toHaveLength(2));
  expect(early).toEqual([expect.stringMatching(/^\d+ 2500.png 2499.png 2498.png$/), "nothing yet"]);
  const all = messages.map(({ id }) => `${id}.png`).reverse();
  expect(await ask("", "", 2500)).toBe([2500, ...all].join(" "));
});
