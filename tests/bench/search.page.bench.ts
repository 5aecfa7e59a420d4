import "@/platform/testing/bridge";
import { beforeAll, expect, test } from "vitest";
import { db } from "@/core/db";
import { searchChatsMessagesInDatabase } from "@/core/im/chat-messages-search";
import { enter, list } from "@/core/im/testing/account";
import { setDebugLogLevel } from "@/utils/debug";
import { compare, report } from "./ratio";

const CHATS = 200;
const MESSAGES = 50_000;
const BATCH = 5000;

setDebugLogLevel(0);

beforeAll(async () => {
  await enter();
  const gids = Array.from({ length: CHATS }, (_, number) => `chat-${number}`);
  list(...gids.map((gid) => ({ gid })));
  const counts = new Map<string, number>();
  const createRow = (id: number) => {
    // One chat has a fifth of all messages.
    const cgid = gids[id % 5 === 0 ? 0 : (id * 7919) % CHATS] ?? "";
    const index = (counts.get(cgid) ?? 0) + 1;
    counts.set(cgid, index);
    const about = { id, index, unionId: `${cgid}@${index}`, gid: `m${id}`, cgid, user: id % 50 };
    const content = `${id % 1000 === 0 ? "Needle" : "Straw"} ${id}, as people write it in a chat.`;
    const said = { type: "normal", contentType: "plain", content, keys: "", data: {} };
    return { ...about, ...said, date: 1.7e12 + id, deleted: false };
  };
  for (let first = 1; first <= MESSAGES; first += BATCH) {
    await db.messages?.bulkPut(
      Array.from({ length: BATCH }, (_, place) => createRow(first + place)),
    );
  }
});

/** Baseline: only reads all rows. */
async function readAll(): Promise<number> {
  let last = 0;
  for (let count = 0; ; ) {
    const rows = (await db.messages?.where("id").above(last).limit(1000).toArray()) ?? [];
    count += rows.length;
    last = Number(rows.at(-1)?.id);
    if (rows.length < 1000) return count;
  }
}

const search = async () => {
  const results = await searchChatsMessagesInDatabase("needle");
  const found = results.reduce((sum, result) => sum + (result?.count ?? 0), 0);
  expect(found).toBe(MESSAGES / 1000);
};

test("one word in many messages", async () => {
  await compare({
    name: "searching all messages against reading them",
    baseline: readAll,
    subject: search,
    atMost: 1 / 0.8,
    rounds: 9,
  });
  const begin = performance.now();
  const first = await new Promise<number>((resolve) => {
    void searchChatsMessagesInDatabase("needle", null, {
      afterSearchChat: () => resolve(performance.now() - begin),
    });
  });
  report("first result, against 0.2 s", first / 200, 1);
});
