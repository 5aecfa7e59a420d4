/** The current account's database. Notifies modules when it is opened. */
import type { BulkError, Table } from "dexie";
import type { Stop } from "@/core/events";
import "@/utils/console-style";
import { callAll } from "@/utils/call-all";
import { PERF_MARK } from "@/utils/perf";
import { beginDBBusyTask, endDBBusyTask, isDBBusy, waitDBNotBusy } from "./busy-counter";
import { type StoredRow, UserDatabase } from "./database";

export {
  beginDBBusyTask,
  endDBBusyTask,
  isDBBusy,
  onceDBBusyStatusChanged,
  waitDBNotBusy,
} from "./busy-counter";
export { registerRecordSchema, type StoredRow, UserDatabase } from "./database";

type InitedCallback = (identify: string) => unknown;

let current: UserDatabase | null = null;
let latestInit: Promise<unknown> = Promise.resolve();
const initedCallbacks = new Set<InitedCallback>();
const lossCallbacks = new Set<() => unknown>();

/** The tables are null while no database is open. */
export const db = {
  get database(): UserDatabase | null {
    return current;
  },
  get members() {
    return current?.members;
  },
  get chats() {
    return current?.chats;
  },
  get messages() {
    return current?.chatMessages;
  },
};

/** Opens an account's database and closes the previous one. */
export async function createAndOpenDatabase(identify: string): Promise<UserDatabase> {
  if (current?.identify !== identify) {
    current?.destroy();
    current = new UserDatabase(identify);
  }
  const database = current;
  await database.open();
  console.collapse("Database opened", "tealBg", identify, "tealPale");
  console.log("db", database.identify);
  console.groupEnd();
  return database;
}

function reportLoss(database: UserDatabase): void {
  if (!database.takeLoss()) return;
  console.error(`The content of the database "${database.identify}" is lost.`);
  callAll([...lossCallbacks]);
}

async function openForLogin(identify: string): Promise<UserDatabase> {
  PERF_MARK("databaseInitBegin");
  // Other code that waited for the same write may have started a new one.
  while (isDBBusy()) await waitDBNotBusy();
  const database = await createAndOpenDatabase(identify);
  for (const callback of initedCallbacks) await callback(identify);
  reportLoss(database);
  PERF_MARK("databaseInitEnd", "databaseInitBegin", "databaseInitTime");
  return database;
}

/** Opens the database after a login and notifies the stores. Only handles one login at a time. */
export function initUserDatabase(identify: string): Promise<UserDatabase> {
  const init = latestInit.then(() => openForLogin(identify));
  latestInit = init.catch(() => {});
  return init;
}

/**
 * Calls back whenever a database is opened for a login. Returns false if the callback exists
 * already.
 */
export function setCallbackOnInitedDatabase(callback: InitedCallback): boolean {
  if (initedCallbacks.has(callback)) return false;
  initedCallbacks.add(callback);
  return true;
}

/** Like `setCallbackOnInitedDatabase`, but returns a function that removes the callback. */
export function onInitedDatabase(callback: InitedCallback): Stop {
  setCallbackOnInitedDatabase(callback);
  return () => initedCallbacks.delete(callback);
}

/**
 * Calls back if the database has lost its content, so that modules can write their cached records
 * again.
 */
export function onLostDatabase(callback: () => unknown): Stop {
  lossCallbacks.add(callback);
  return () => lossCallbacks.delete(callback);
}

/**
 * Runs a batch write. If another account has logged in since, nothing is written.
 *
 * @param identify account of the store that writes
 * @returns whether the account's database was available
 */
export async function writeToDatabase(
  identify: string | undefined,
  write: (database: UserDatabase) => PromiseLike<unknown>,
): Promise<boolean> {
  const database = current;
  if (!database?.isInUse || database.identify !== identify) return false;
  beginDBBusyTask();
  try {
    // The browser closes the database after a write on a full disk.
    await database.open();
    reportLoss(database);
    await write(database);
    return true;
  } finally {
    endDBBusyTask();
  }
}

const isBulkError = (error: unknown): error is BulkError =>
  error instanceof Error && error.name === "BulkError";

/** Whether an error concerns a single row. Others, such as a full disk, concern all rows. */
const isRefusal = ({ name }: Error): boolean => name === "ConstraintError" || name === "DataError";

const withoutEmpty = (row: StoredRow, fields: readonly string[]): StoredRow =>
  fields.some((field) => row[field] === "")
    ? Object.fromEntries(
        Object.entries(row).filter(([name, value]) => value !== "" || !fields.includes(name)),
      )
    : row;

/**
 * Writes rows to a table. Invalid rows don't affect the others. Empty texts are omitted in unique
 * fields.
 *
 * @returns the number of rejected rows
 */
export async function putRows<Key>(
  table: Table<StoredRow, Key> | null,
  rows: readonly StoredRow[],
): Promise<number> {
  if (!table) throw new Error("The database is not open.");
  const uniqueFields = table.schema.indexes
    .filter(({ unique, keyPath }) => unique && typeof keyPath === "string")
    .map(({ name }) => name);
  try {
    await table.bulkPut(rows.map((row) => withoutEmpty(row, uniqueFields)));
    return 0;
  } catch (error) {
    const refused = isBulkError(error) ? error.failures : [];
    if (refused.length === 0 || !refused.every(isRefusal)) throw error;
    console.warn(`${refused.length} rows don't fit the table "${table.name}".`, refused[0]);
    return refused.length;
  }
}

/** For the developer console. */
Object.assign(globalThis, { $getDatabaseTable: () => current });
