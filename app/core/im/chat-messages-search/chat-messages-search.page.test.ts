import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { db } from "@/core/db";
import { messageTexts } from "@/core/im/message-texts";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { membersStore } from "@/core/members/members-store";
import { AbortHandler } from "@/utils/abort-handler";
import { setDebugLogLevel } from "@/utils/debug";
import { MessageSearchConditions, searchChatsMessagesInDatabase } from ".";

setDebugLogLevel(0);

/** On a busy machine, the index's timer could run out while messages are still being saved. */
const updateTexts = messageTexts.catchUp.bind(messageTexts);
vi.spyOn(messageTexts, "catchUp").mockResolvedValue();

const GID = "0b9f3c62-5d0e-4c57-9d5c-3f1f6f0a7d11";

/** Saves messages of a chat with consecutive ids. */
const save = (cgid: string, count: number, from = 1, about: object = {}): Promise<unknown> =>
  Promise.resolve(
    db.messages?.bulkPut(
      Array.from({ length: count }, (_, place) => {
        const id = from + place;
        const common = {
          id,
          index: place + 1,
          unionId: `${cgid}@${place + 1}`,
          gid: `m${id}`,
          cgid,
        };
        const said = {
          contentType: "plain",
          content: `Word ${id}`,
          keys: "",
          user: 2,
          type: "normal",
        };
        return { ...common, ...said, date: id, ...about };
      }),
    ),
  );

beforeEach(async () => {
  await enter();
  membersStore.store({ id: 3, account: "Ann.Lee" });
  list(
    { gid: "a", mergedChats: "old" },
    { gid: "1&2", type: "one2one" },
    { gid: "gone", deleted: true },
  );
});
afterEach(leave);

const message = {
  id: 12,
  type: "normal",
  contentType: "text",
  content: "Ship it on Friday",
  user: 2,
};
const file = { ...message, contentType: "file", content: "{}", keys: "Plan.pdf" };
test.each([
  ["FRIDAY ship", message, true],
  ["friday monday", message, false],
  ["friday\u3000ship", message, true],
  ["１０時", { ...message, content: "10時から" }, true],
  ["10時", { ...message, content: "１０時から" }, true],
  ["plan", file, true],
  ["{}", file, false],
  ["[file] plan", file, true],
  ["[file]", message, false],
  ["[bulletin]", { ...message, type: "bulletin" }, true],
  ["[constructor]", message, false],
  ["[draft]", { ...message, content: "The [Draft]" }, true],
  ["@tom", message, true],
  ["@Ann.Lee", { ...message, user: 3 }, true],
  ["@1", message, false],
  ["@1", { ...message, user: ME }, true],
  ["@nobody", { ...message, content: "ask @nobody" }, true],
  ["#12", message, true],
  ["#12", { ...message, id: 13, content: "see #12" }, false],
  ["#13", { ...message, content: "see #13" }, true],
  [`#${GID}`, { ...message, gid: GID }, true],
  ["#todo", { ...message, content: "#TODO" }, true],
  [" friday  ", message, true],
  ["[file] ", { ...file, keys: "" }, true],
  [" ", message, false],
])("%j", async (keys, row, isFound) => {
  await save("a", 1, message.id);
  const conditions = new MessageSearchConditions(keys);
  await conditions.buildConditions();
  expect(conditions.match(row)).toBe(isFound);
});

test.each([
  ["without the stored texts", false],
  ["with the stored texts", true],
])("searches each chat separately, with the newest messages first: %s", async (_, hasTexts) => {
  await save("a", 2500);
  await save("old", 3, 5000);
  await save("1&2", 2, 6000);
  await save("1&2", 1, 6002, { deleted: true });
  await save("notification", 5, 7000);
  if (hasTexts) await updateTexts(async () => {});
  const search = async (chats: string | undefined, options = {}) =>
    (await searchChatsMessagesInDatabase("word", chats, options)).map((result) => [
      ...[result?.cgid, result?.count, result?.list?.[0]?.id],
    ]);
  const all = await search(undefined);
  expect(all.filter(([, count]) => count)).toEqual([
    ...[
      ["a", 2500, 2500],
      ["old", 3, 5002],
      ["1&2", 2, 6001],
    ],
  ]);
  expect(all.map(([gid]) => gid)).not.toContain("notification");
  expect(await search("a", { limit: 5, minDate: 5001 })).toEqual([
    ...[
      ["a", 0, undefined],
      ["old", 2, 5002],
    ],
  ]);
  expect(await search("contacts", { returnType: "count" })).toContainEqual(["1&2", 2, undefined]);
  expect(await searchChatsMessagesInDatabase(" ")).toEqual([]);
  expect(await search("unknown")).toEqual([["unknown", 0, undefined]]);
  const [found] = await searchChatsMessagesInDatabase("word", "a", { limit: 1200 });
  const ids = found?.list?.map(({ id }) => id);
  expect(ids).toEqual(Array.from({ length: 1200 }, (_, place) => 2500 - place));
});

test("cancelling stops running searches, and no other chat is searched", async () => {
  const chats = Array.from({ length: 30 }, (_, place) => `c${place}`);
  for (const [place, gid] of chats.entries()) await save(gid, 300, 1 + place * 300);
  const abortHandler = new AbortHandler();
  const begun: string[] = [];
  const afterSearchChat = vi.fn(() => abortHandler.abort());
  const results = await searchChatsMessagesInDatabase("word", chats, {
    abortHandler,
    beforeSearchChat: (gid) => begun.push(gid),
    afterSearchChat,
  });
  expect(afterSearchChat).toHaveBeenCalledOnce();
  expect(results.filter(Boolean)).toHaveLength(1);
  expect(begun.length).toBeLessThan(10);
});
