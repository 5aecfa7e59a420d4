import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { db } from "@/core/db";
import { searchChatsMessagesInDatabase } from "@/core/im/chat-messages-search";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { setDebugLogLevel } from "@/utils/debug";
import { messageTexts } from ".";

setDebugLogLevel(0);

const GID = "0b9f3c62-5d0e-4c57-9d5c-3f1f6f0a7d11";
const DAY = 86_400_000;
const START = 1_600_000_000_000;

const say = (id: number, content: string, about: object = {}) => ({
  ...{
    id,
    index: id,
    unionId: `a@${id}`,
    gid: `m${id}`,
    cgid: "a",
    user: 2,
    date: START + id * DAY,
  },
  ...{ type: "normal", contentType: "plain", content, keys: "", ...about },
});
const save = async (...rows: readonly object[]): Promise<void> => {
  chatMessagesStore.store(rows as []);
  await chatMessagesStore.unsaved.flush();
};
/** On a busy machine, the index's timer could run out in the middle of a test. */
const updateTexts = messageTexts.catchUp.bind(messageTexts);
vi.spyOn(messageTexts, "catchUp").mockResolvedValue();
const catchUp = () => updateTexts(async () => {});
const findIDs = async (words: string, options = {}): Promise<unknown> =>
  (await searchChatsMessagesInDatabase(words, "a", options))[0]?.list?.map(({ id }) => id);
/** Searches only the texts. */
const findTexts = (clue: string) =>
  messageTexts.find("a", [clue], { minDate: 0, isAborted: () => false });

beforeEach(async () => {
  await enter();
  list({ gid: "a" });
});
afterEach(leave);

test("the text index finds the same messages as a search through all rows", async () => {
  const words = ["Lunch", "lunch 12", "İstanbul ΟΔΟΣ", "a\0b", "(", "[file", "x < y", "中文 text"];
  await save(
    ...Array.from({ length: 1500 }, (_, place) =>
      say(place + 1, `${words[place % 8]} ${place}`, {
        user: (place % 3) + 1,
        ...(place % 5 === 0 && { contentType: "file", content: "{}", keys: `Plan ${place}.pdf` }),
        ...(place % 7 === 0 && { type: "bulletin" }),
        ...(place === 800 && { gid: GID }),
      }),
    ),
  );
  const queries = [
    ...["lunch", "LUNCH 12", "οδος", "i̇stanbul", "a\0b", "(", "[file", "<", "中文", "12", "text"],
    ...["@tom", "@tom lunch", "@3", "[file]", "[file] plan 1", "[bulletin]", "[text]", "[plain] ("],
    ...["#12", "#801", `#${GID}`, "#x", "plain", "normal"],
  ];
  const search = () => Promise.all(queries.map((query) => findIDs(query)));
  const fromRows = await search();
  expect(await findTexts("lunch")).toBeUndefined();
  await catchUp();
  expect(await findTexts("lunch")).toHaveLength(301);
  expect(await search()).toEqual(fromRows);
  expect(await findIDs("lunch", { minDate: START + 1490 * DAY })).toEqual([1498, 1497, 1490]);
});

test("the text index includes edited, recalled and older messages, also after a crash", async () => {
  const { identify = "" } = db.database ?? {};
  await save(...Array.from({ length: 600 }, (_, place) => say(place + 100, "old words")));
  await catchUp();
  await save(say(150, "new words"), say(151, "", { deleted: true }), say(7, "earlier words"));
  await save(say(900, "latest words"));
  const check = async () => {
    expect(await findIDs("new")).toEqual([150]);
    expect(await findIDs("words", { limit: 2 })).toEqual([900, 699]);
    expect(await findIDs("earlier")).toEqual([7]);
  };
  await check();
  // The page is closed before the texts are updated.
  await messageTexts.open(identify);
  await check();
  await catchUp();
  await check();
  expect(await findTexts("old")).toHaveLength(598);
  expect(await db.database?.common?.where("type").equals("savedChanges").count()).toBe(0);
});

test("a search finds messages that move to other blocks while it runs", async () => {
  const ids = Array.from({ length: 2560 }, (_, place) => 2 * place + 2);
  // Blocks are read by their latest date. The last message of each block is much newer than the
  // others, so that these move to the front when the block is split.
  const last = ids.filter((id) => id % 512 === 0);
  const dateOf = (id: number) => START + (last.includes(id) ? 2e4 - id : id) * DAY;
  await save(...ids.map((id) => say(id, "old words", { date: dateOf(id) })));
  await catchUp();
  let isSplitting = true;
  const split = async () => {
    for (const id of last) {
      await save(say(id - 101, "new words"), say(id - 100, "", { deleted: true }));
      await catchUp();
    }
    isSplitting = false;
  };
  const splitting = split();
  const kept = ids.filter((id) => !last.includes(id + 100));
  while (isSplitting) {
    const found = new Set(await findTexts("old"));
    expect(kept.filter((id) => !found.has(id))).toEqual([]);
  }
  await splitting;
  expect(await findTexts("old")).toEqual(kept.toReversed());
});

test("messages saved by an older version are indexed after the next login", async () => {
  const { identify = "" } = db.database ?? {};
  await save(say(1, "one word"));
  await catchUp();
  await db.messages?.put(say(2, "another word"));
  await messageTexts.open(identify);
  expect(await findIDs("word")).toEqual([2, 1]);
  await catchUp();
  expect(await findTexts("word")).toEqual([2, 1]);
});
