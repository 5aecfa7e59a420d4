import "@/platform/testing/bridge";
import { beforeAll, expect, test } from "vitest";
import { db } from "@/core/db";
import {
  type MessageSearchOptions,
  searchChatsMessagesInDatabase,
} from "@/core/im/chat-messages-search";
import { messageTexts } from "@/core/im/message-texts";
import { enter, list } from "@/core/im/testing/account";
import { setDebugLogLevel } from "@/utils/debug";
import { findLongestWait } from "./longest-wait";
import { compare, report, undisturbed } from "./ratio";

/** Three years of messages in 100 chats, one of which has a fifth of them. */
const MESSAGES = 150_000;
const CHATS = 100;
const MONTHS = 36;
const LAST_MONTH = 1.7e12;
const MONTH = 31 * 86_400_000;
const BATCH = 5000;

const gids = Array.from({ length: CHATS }, (_, number) => `chat-${number}`);
/** These have only the messages of the last month. */
const newGids = gids.map((gid) => `new-${gid}`);

setDebugLogLevel(0);

const createRow = (id: number, cgid: string, date: number) => ({
  ...{ id, index: id, unionId: `${cgid}@${id}`, gid: `m${id}`, cgid, user: id % 50, date },
  ...{ type: "normal", contentType: "plain", keys: "", data: {}, deleted: false },
  content: `${id % 1000 === 0 ? "Needle" : "Straw"} ${id}, as people write it in 各种各样的 chats.`,
});

function createRows(number: number) {
  const place = number % 5 === 0 ? 0 : (number * 7919) % CHATS;
  const age = MONTHS * (1 - number / MESSAGES) - 1;
  const date = LAST_MONTH - age * MONTH;
  const row = createRow(number, gids[place] ?? "", date);
  return age < 0 ? [row, createRow(MESSAGES + number, newGids[place] ?? "", date)] : [row];
}

beforeAll(async () => {
  await enter();
  list(...[...gids, ...newGids].map((gid) => ({ gid })));
  for (let first = 1; first <= MESSAGES; first += BATCH) {
    const numbers = Array.from({ length: BATCH }, (_, place) => first + place);
    await db.messages?.bulkPut(numbers.flatMap(createRows));
  }
});

async function readAll(): Promise<number> {
  let last = 0;
  for (let count = 0; ; ) {
    const rows = (await db.messages?.where("id").above(last).limit(1000).toArray()) ?? [];
    count += rows.length;
    last = Number(rows.at(-1)?.id);
    if (rows.length < 1000) return count;
  }
}

async function count(
  words: string,
  chats: string | readonly string[],
  options: MessageSearchOptions = {},
): Promise<number> {
  const results = await searchChatsMessagesInDatabase(words, chats, {
    returnType: "count",
    ...options,
  });
  return results.reduce((sum, result) => sum + (result?.count ?? 0), 0);
}

const findNeedles = async () => expect(await count("needle", gids)).toBe(MESSAGES / 1000);

/** Reading chat by chat takes longer than reading the whole table, above all on a busy machine. */
test("searching a word while the index is being created", () =>
  compare({
    name: "searching messages without their texts, against reading them",
    baseline: readAll,
    subject: findNeedles,
    atMost: 2,
    rounds: 3,
  }));

test("searching a word that many messages contain", async () => {
  await messageTexts.catchUp(async () => {});
  await compare({
    name: "searching all messages, against reading them",
    baseline: readAll,
    subject: findNeedles,
    atMost: 1 / 8,
  });
  const begin = performance.now();
  const first = await new Promise<number>((resolve) => {
    const afterSearchChat: MessageSearchOptions["afterSearchChat"] = (_, result) => {
      if (result.count) resolve(performance.now() - begin);
    };
    void count("needle", gids, { afterSearchChat });
  });
  report("first chat with a match, against 0.2 s", first / 200, 1);
});

test("searching a word in the last month of a long chat", () => {
  const search = (chat: string) => async () => {
    for (let turn = 0; turn < 20; turn++) await count("needle", chat, { minDate: LAST_MONTH });
  };
  return compare({
    name: "last month of a chat, against a chat without older messages",
    baseline: search("new-chat-0"),
    subject: search("chat-0"),
    atMost: 1.2,
    rounds: 9,
  });
});

test("searching a word that every message contains", () =>
  compare({
    name: "listing 200 of many results, against counting them",
    baseline: () => count("straw", "chat-0"),
    subject: () => count("straw", "chat-0", { returnType: "message", maxListed: 200 }),
    atMost: 1.2,
    rounds: 9,
  }));

test("typing during a search", async () => {
  const waits: number[] = [];
  for (let round = 0; round < 8; round++) {
    waits.push(await findLongestWait(() => count(round % 2 ? "straw" : "needle", gids)));
  }
  report("longest wait for a key, against 50 ms", undisturbed(waits) / 50, 1);
});
