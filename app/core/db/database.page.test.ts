/*
 * Checks how account databases are upgraded, rebuilt, switched and written to. Tests that need an
 * older database build it directly with Dexie and then open the same name through
 * `initUserDatabase`, which has to upgrade what it finds. The current database in `db` is shared
 * by the tests, so each uses new account names, and the hook after it closes the current database
 * before deleting those names.
 */
import { Dexie } from "dexie";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  beginDBBusyTask,
  db,
  endDBBusyTask,
  initUserDatabase,
  isDBBusy,
  onLostDatabase,
  putRows,
  registerRecordSchema,
  setCallbackOnInitedDatabase,
  writeToDatabase,
} from ".";
import { getCommonDataItem, putCommonDataItem } from "./common-data";
import { DataStore } from "./datastore";
import { entitySchema } from "./entity";
import { Schema } from "./schema";

/**
 * In Dexie's notation the first entry is the primary key, `&` marks a unique index, `*` a
 * multi-entry one, `++` an auto-incremented key and `[type+key]` a compound index.
 */
const MEMBER = "id,&account,dept";
const CHAT = "gid,id,name";
const MESSAGE = "id,gid,cgid";
const COMMON = "++id,*type,*key,[type+key],value";

let count = 0;
const names: string[] = [];
const newAccount = (): string => {
  count += 1;
  const name = `account${count}@test.example__11443`;
  names.push(name);
  return name;
};

async function makeOld(name: string, version: number, tables: Record<string, string>, rows = {}) {
  const old = new Dexie(name);
  old.version(version).stores(tables);
  await old.open();
  for (const [table, values] of Object.entries(rows)) {
    await old.table(table).bulkPut(values as object[]);
  }
  old.close();
}

beforeEach(() => {
  registerRecordSchema("Chat", entitySchema.extend({ name: { type: "string", indexed: true } }));
  registerRecordSchema(
    "ChatMessage",
    new Schema({
      id: { type: "int", primaryKey: true },
      gid: { type: "string", indexed: true },
      cgid: { type: "string", indexed: true },
    }),
  );
  registerRecordSchema(
    "Member",
    new Schema({
      id: { type: "int", primaryKey: true },
      account: { type: "string", unique: true },
      dept: { type: "int", indexed: true },
    }),
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  db.database?.destroy();
  for (const name of names.splice(0)) await Dexie.delete(name);
});

// The upgrade ignores case: the chat is stored as `Notification` and its message refers to
// `notification`, and both must go.
test("the upgrade from version 9 to 10 deletes the old notification chat and keeps all other data", async () => {
  const account = newAccount();
  await makeOld(
    account,
    9,
    { Chat: CHAT, ChatMessage: MESSAGE, Member: MEMBER, common: COMMON },
    {
      Chat: [{ gid: "Notification" }, { gid: "a&b" }],
      ChatMessage: [
        { id: 1, cgid: "notification" },
        { id: 2, cgid: "a&b" },
      ],
    },
  );
  await initUserDatabase(account);
  expect(await db.chats?.toArray()).toEqual([{ gid: "a&b" }]);
  expect(await db.messages?.toCollection().primaryKeys()).toEqual([2]);
  expect(db.database?.db?.verno).toBe(10);
});

test("a database of the first versions can be opened", async () => {
  const account = newAccount();
  await makeOld(
    account,
    2,
    { ChatMessage: MESSAGE, RecentChats: "&gid,lastSummary,timeText" },
    { ChatMessage: [{ id: 1, cgid: "x" }] },
  );
  const database = await initUserDatabase(account);
  // `RecentChats` is gone because version 5 drops it, while `Member`, `Chat` and `common` arrive
  // in versions 3, 4 and 8. The message stored under version 2 must survive all these steps.
  expect(database.all?.map(({ name }) => name).sort()).toEqual([
    "Chat",
    "ChatMessage",
    "Member",
    "common",
  ]);
  expect(await db.messages?.count()).toBe(1);
});

// Both cases end in an error listed in `MISFITS`, which leads to `rebuild`. Dexie refuses to
// change a primary key; in the second case, two rows with the account `a` break the new unique
// index and abort the upgrade.
test.each<[string, Record<string, string>, Record<string, object[]>]>([
  ["the primary key has changed", { Member: "account,id", common: COMMON }, {}],
  [
    "an index has become unique and the stored values aren't",
    { Member: "id,account", common: COMMON },
    {
      Member: [
        { id: 1, account: "a" },
        { id: 2, account: "a" },
      ],
    },
  ],
])(
  "a database that can't be upgraded is created again and keeps its common rows: %s",
  async (_, tables, rows) => {
    const account = newAccount();
    // Version 8 is the first with a `common` table. This row must come back through
    // `rescueCommonRows`, while members are dropped, since the server still has them.
    const common = [{ id: 7, type: "P2pFilePath", key: "k", value: "/a" }];
    await makeOld(account, 8, tables, { ...rows, common });
    const remove = vi.spyOn(Dexie, "delete");
    await initUserDatabase(account);
    expect(remove).toHaveBeenCalledTimes(1);
    expect(await getCommonDataItem("P2pFilePath", "k")).toBe("/a");
    expect(await db.members?.count()).toBe(0);
  },
);

// Neither name is in `MISFITS`, so the error is thrown again before `rebuild` can delete anything.
// Only a full disk gets the code `ENOSPC`.
test.each([
  ["QuotaExceededError", "ENOSPC"],
  ["UnknownError", "USER_DATA_PATH_DENY"],
])("%s deletes nothing and reports the problem", async (name, code) => {
  const account = newAccount();
  await initUserDatabase(account);
  await db.members?.put({ id: 1, account: "a" });
  db.database?.destroy();
  const remove = vi.spyOn(Dexie, "delete");
  const open = vi.spyOn(indexedDB, "open").mockImplementation(() => {
    throw new DOMException("no room", name);
  });
  await expect(initUserDatabase(account)).rejects.toMatchObject({
    code,
    detail: expect.stringContaining("no room"),
  });
  expect(remove).not.toHaveBeenCalled();
  open.mockRestore();
  await initUserDatabase(account);
  expect(await db.members?.count()).toBe(1);
});

test("after a change of account, a store doesn't write data of the previous one", async () => {
  const [first, second] = [newAccount(), newAccount()];
  const store = new DataStore<{ id: number }>("Member");
  const save = () =>
    writeToDatabase(store.identify, ({ members }) => putRows(members, [...store.all]));
  let isResetting = true;
  setCallbackOnInitedDatabase((identify) => isResetting && store.reset(identify));

  await initUserDatabase(first);
  store.store({ id: 1 });
  expect(await save()).toBe(true);

  // From here on the store misses the change: its `identify` stays `first` while the second
  // database is open. Its save must therefore return false, and record 2 must reach neither
  // database.
  isResetting = false;
  // A running write delays the change.
  beginDBBusyTask();
  const change = initUserDatabase(second);
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(db.database?.identify).toBe(first);
  endDBBusyTask();
  await change;
  store.store({ id: 2 });
  expect(await save()).toBe(false);
  expect(await db.members?.count()).toBe(0);

  await initUserDatabase(first);
  expect(await db.members?.toArray()).toEqual([{ id: 1 }]);
});

test("a change of account waits for all earlier writes", async () => {
  const [first, second] = [newAccount(), newAccount()];
  await initUserDatabase(first);
  const written: boolean[] = [];
  const writeAll = async () => {
    // Only write 1 is requested before the change of account begins. Writes 2 and 3 follow once
    // the one before has finished, and must still reach the first account.
    for (const id of [1, 2, 3]) {
      const rows = [{ id, account: `${id}` }];
      written.push(await writeToDatabase(first, ({ members }) => putRows(members, rows)));
    }
  };
  await Promise.all([writeAll(), initUserDatabase(second)]);
  expect(written).toEqual([true, true, true]);
});

test("if the browser has closed a database, for example on a full disk, the next write opens it again", async () => {
  const account = newAccount();
  await initUserDatabase(account);
  const save = () =>
    writeToDatabase(account, ({ members }) => members?.put({ id: 1 }) ?? Promise.reject());
  // Closing Dexie directly leaves `isInUse` true, as when the browser closes the database.
  // `destroy` below sets it to false, and the same write then returns false instead of opening the
  // database again.
  db.database?.db?.close();
  expect(db.members).toBeNull();
  expect(await save()).toBe(true);
  db.database?.destroy();
  expect(await save()).toBe(false);
});

test("lost content is reported once, during the session and at the next start", async () => {
  const name = newAccount();
  const onLost = vi.fn();
  const stop = onLostDatabase(onLost);
  const write = () => writeToDatabase(name, async () => {});
  await initUserDatabase(name);
  expect(onLost).not.toHaveBeenCalled();
  // Simulates a browser that has found its storage damaged.
  db.database?.db?.close();
  await Dexie.delete(name);
  // The marker from the first start still exists while the database is created from nothing, which
  // counts as a loss. Two writes at once must cause a single report.
  await Promise.all([write(), write()]);
  expect(onLost).toHaveBeenCalledTimes(1);
  await initUserDatabase(newAccount());
  await Dexie.delete(name);
  expect(onLost).toHaveBeenCalledTimes(1);
  await initUserDatabase(name);
  expect(onLost).toHaveBeenCalledTimes(2);
  stop();
});

test("a failed write ends its busy state", async () => {
  const account = newAccount();
  await initUserDatabase(account);
  await expect(
    writeToDatabase(account, () => Promise.reject(new Error("no room"))),
  ).rejects.toThrow("no room");
  // A busy state that remained would hold up the next change of account.
  expect(isDBBusy()).toBe(false);
});

test("a rejected row doesn't affect others, and empty accounts can be stored together", async () => {
  await initUserDatabase(newAccount());
  const members = db.members ?? null;
  const rows = [
    { id: 1, account: "a" },
    { id: 2, account: "" },
    { id: 3, account: "" },
    { id: 4, account: "a" },
    { id: 5, account: "e" },
  ];
  // The result counts rejected rows: only row 4, whose account `a` belongs to row 1. Row 5 comes
  // later and must still be stored, and the empty accounts of 2 and 3 mustn't collide in the
  // unique index.
  expect(await putRows(members, rows)).toBe(1);
  expect(await members?.toCollection().primaryKeys()).toEqual([1, 2, 3, 5]);
});

test("common values: the latest one is returned, and a missing one is undefined", async () => {
  await initUserDatabase(newAccount());
  await putCommonDataItem("t", "k", { a: 1 });
  await putCommonDataItem("t", "k", { a: 2 });
  expect(await getCommonDataItem("t", "k")).toEqual({ a: 2 });
  // The indexes of `common` aren't unique, so the table itself would accept a second row for the
  // same type and key.
  expect(await db.database?.common?.count()).toBe(1);
  expect(await getCommonDataItem("t", "other")).toBeUndefined();
});
