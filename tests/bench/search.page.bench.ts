/*
 * Measures searches in a message database against reading the same table in pages, and checks the
 * time to the first match and the longest wait for a key during a search. The rows are generated,
 * so the number of matches is known and a search that misses some fails. The tests share one
 * database and depend on their order: the first runs before the index has been awaited, and the
 * last adds rows up to a million.
 */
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
const MILLION = 1_000_000;

const gids = Array.from({ length: CHATS }, (_, number) => `chat-${number}`);
/** These have only the messages of the last month. */
const newGids = gids.map((gid) => `new-${gid}`);

setDebugLogLevel(0);

const createRow = (id: number, cgid: string, date: number) => ({
  ...{ id, index: id, unionId: `${cgid}@${id}`, gid: `m${id}`, cgid, user: id % 50, date },
  ...{ type: "normal", contentType: "plain", keys: "", data: {}, deleted: false },
  content: `${id % 1000 === 0 ? "Needle" : "Straw"} ${id}, as people write it in 各种各样的 chats.`,
});

/**
 * Each fifth message goes to chat-0, 30,000 in all, and the others are scattered: number 3 goes to
 * 23757 % 100 = 57. Ids divisible by 1000 also divide by five, so the needles are all in chat-0.
 */
const choosePlace = (number: number) => (number % 5 === 0 ? 0 : (number * 7919) % CHATS);

function createRows(number: number) {
  const place = choosePlace(number);
  // Counts months back from LAST_MONTH: nearly 35 for the first message and -1 for the last. It is
  // negative from number 145,834 on, and those rows get a copy in a new chat, with the id raised
  // by 150,000 to keep it unique.
  const age = MONTHS * (1 - number / MESSAGES) - 1;
  const date = LAST_MONTH - age * MONTH;
  const row = createRow(number, gids[place] ?? "", date);
  return age < 0 ? [row, createRow(MESSAGES + number, newGids[place] ?? "", date)] : [row];
}

async function save(from: number, to: number, create: typeof createRows): Promise<void> {
  // Batches are always full, so the range has to be a multiple of 5,000, or rows beyond its end
  // would be saved.
  for (let first = from; first <= to; first += BATCH) {
    const numbers = Array.from({ length: BATCH }, (_, place) => first + place);
    await db.messages?.bulkPut(numbers.flatMap(create));
  }
}

beforeAll(async () => {
  await enter();
  list(...[...gids, ...newGids].map((gid) => ({ gid })));
  await save(1, MESSAGES, createRows);
});

async function readAll(): Promise<number> {
  let last = 0;
  for (let count = 0; ; ) {
    const rows = (await db.messages?.where("id").above(last).limit(1000).toArray()) ?? [];
    count += rows.length;
    // Continues after the highest id read so far. An empty page makes this NaN, but the function
    // returns before using it.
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

/** Returns the milliseconds until the first chat with a match is reported. */
async function timeFirst(words: string): Promise<number> {
  // Stays NaN if no chat matches, and a NaN ratio fails the limit instead of passing as fast.
  let first = Number.NaN;
  const begin = performance.now();
  const afterSearchChat: MessageSearchOptions["afterSearchChat"] = (_, result) => {
    if (result.count && Number.isNaN(first)) first = performance.now() - begin;
  };
  await count(words, gids, { afterSearchChat });
  return first;
}

const findNeedles = async (messages: number) =>
  expect(await count("needle", gids)).toBe(messages / 1000);

/** Reading chat by chat takes longer than reading the whole table, above all on a busy machine. */
test("searching a word while the index is being created", () =>
  compare({
    name: "searching messages without their texts, against reading them",
    baseline: readAll,
    subject: () => findNeedles(MESSAGES),
    atMost: 2,
    rounds: 3,
  }));

test("searching a word that many messages contain", async () => {
  await messageTexts.catchUp(async () => {});
  await compare({
    name: "searching all messages, against reading them",
    baseline: readAll,
    subject: () => findNeedles(MESSAGES),
    atMost: 1 / 8,
  });
  report("first chat with a match, against 0.2 s", (await timeFirst("needle")) / 200, 1);
});

test("searching a word in the last month of a long chat", () => {
  const search = (chat: string) => async () => {
    // Both chats have the same 834 messages since LAST_MONTH, but chat-0 has about 29,000 older
    // ones, too. A ratio near 1 means that these cost little.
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
    // The options are spread after the default return type, so this replaces counting with
    // listing.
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

test("searching a word in a million messages", async () => {
  // Work that is still going on would end when the index is opened again.
  await messageTexts.catchUp(async () => {});
  // Lower ids are taken.
  await save(2 * MESSAGES + 1, MILLION + MESSAGES, (id) => [
    createRow(id, gids[choosePlace(id)] ?? "", LAST_MONTH + id),
  ]);
  // These rows weren't saved by the store, so the index only notices them when it is opened.
  await messageTexts.open(db.database?.identify ?? "");
  await messageTexts.catchUp(async () => {});
  await compare({
    name: "searching a million messages, against reading them",
    baseline: readAll,
    // Expects 1000 needles: 150 from the first rows and 850 from those just added. The copies in
    // the new chats aren't searched.
    subject: () => findNeedles(MILLION),
    atMost: 0.15,
    rounds: 3,
  });
  // Messages of many chats contain this number.
  const times: number[] = [];
  for (let round = 0; round < 5; round++) times.push(await timeFirst("9999"));
  report("first chat with a match among a million, against 0.3 s", undisturbed(times) / 300, 1);
});
