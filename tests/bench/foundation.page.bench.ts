/*
 * Compares the data layer with simpler work in three ways: storing 10,000 records against plain
 * Dexie, changing one record in a large store against a small one, and opening a full database
 * against an empty one. Rows are prepared before the clock starts wherever they aren't part of the
 * measured path. The tests depend on their order, because the last one opens the "bench" database
 * that the first one filled and then deletes it.
 */
import { Dexie } from "dexie";
import { expect, test } from "vitest";
import { db, initUserDatabase, putRows, registerRecordSchema, writeToDatabase } from "@/core/db";
import { DataStore } from "@/core/db/datastore";
import { Entity, entitySchema } from "@/core/db/entity";
import { Schema } from "@/core/db/schema";
import { compare } from "./ratio";

const RECORDS = 10_000;

const chatSchema = entitySchema.extend({
  name: { type: "string", indexed: true },
  type: { type: "string", indexed: true },
  lastActiveTime: { type: "timestamp", indexed: true },
  star: { type: "boolean" },
  members: { type: "set" },
});

class Chat extends Entity {
  override get schema(): Schema {
    return chatSchema;
  }
}

const keyed = (fields = {}) => new Schema({ id: { type: "int", primaryKey: true }, ...fields });
registerRecordSchema("Chat", chatSchema);
registerRecordSchema("ChatMessage", keyed({ cgid: { type: "string", indexed: true } }));
registerRecordSchema("Member", keyed());

/**
 * The values have a plain form that differs from the schema's types: id 7 gets star 1 and the
 * members array [7, 8, 9], where the schema says boolean and set.
 */
const serverData = Array.from({ length: RECORDS }, (_, id) => ({
  gid: `chat-${id}`,
  id,
  name: `Group ${id}`,
  type: "group",
  lastActiveTime: 1_700_000_000 + id,
  star: id % 7 === 0 ? 1 : 0,
  members: [id, id + 1, id + 2],
}));

test("10,000 records through record, store, channel and database", async () => {
  const bare = new Dexie("bare");
  bare.version(1).stores({ Chat: chatSchema.indexFormat });
  await bare.open();
  // The sets are made here, outside the measurement, so the baseline's time holds nothing but the
  // write.
  const rows = serverData.map((data) => ({ ...data, members: new Set(data.members) }));

  const store = new DataStore<Entity, string>("Chat", null, { key: "gid", channelDelayTime: 0 });
  await initUserDatabase("bench");
  store.reset("bench");
  // The subscription is made as soon as the function is called, since a promise runs its executor
  // at once. That is why the subject calls it before it stores anything.
  const heard = () => new Promise((resolve) => store.subscribeAny(resolve));

  // The limit of 1 / 0.6 is about 1.67: a baseline of 300 ms allows 500 ms for creating the
  // records, storing them, writing them and hearing of the change.
  await compare({
    name: "storing records against the bare database",
    baseline: () => bare.table("Chat").bulkPut(rows),
    subject: async () => {
      const notice = heard();
      const chats = store.store(serverData.map((data) => new Chat(data, "Chat"))) ?? [];
      await writeToDatabase(store.identify, (database) =>
        putRows(
          database.chats,
          chats.map((chat) => chat.plain()),
        ),
      );
      await notice;
    },
    atMost: 1 / 0.6,
  });
  // Every round writes the same 10,000 ids, so the count stays right only if later rounds replace
  // the rows instead of adding some.
  expect(await db.chats?.count()).toBe(RECORDS);
  await bare.delete();
});

test("one more change, with a small and a large store", async () => {
  // Filling the store happens in the outer function, and only the returned one is measured. It
  // changes the same record 20,000 times, so its time should hardly depend on the size.
  const changeIn = (size: number) => {
    const store = new DataStore<{ id: number }, number>("Chat", "bench");
    store.store(Array.from({ length: size }, (_, id) => ({ id })));
    store.subscribe(5, () => {});
    store.channel.clearPublications();
    return () => {
      for (let change = 0; change < 20_000; change += 1) {
        // The store's own publication is skipped here because the next line publishes the change
        // directly, without a delay.
        store.store({ id: 5 }, { skipPublish: true });
        store.channel.publishNow({ id: 5 });
      }
    };
  };
  await compare({
    name: "a change among 100,000 records against one among 100",
    baseline: changeIn(100),
    subject: changeIn(100_000),
    atMost: 1.3,
  });
});

test("opening a database reads no rows", async () => {
  await initUserDatabase("small");
  await initUserDatabase("bench");
  // Opening a database closes the previous one, so each round really opens one.
  const open = (identify: string) => () => initUserDatabase(identify);
  await compare({
    name: "opening with 10,000 rows against an empty one",
    baseline: async () => {
      await open("small")();
      // Both sides destroy the database within the measured time, so this cost is in both numbers.
      db.database?.destroy();
    },
    subject: async () => {
      await open("bench")();
      db.database?.destroy();
    },
    atMost: 1.5,
    rounds: 15,
  });
  for (const name of ["small", "bench"]) await Dexie.delete(name);
});
