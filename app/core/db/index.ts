/** The one user database that a page has open, and who wants to know when another one is. */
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

/** Its tables are null while no database is open. */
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

/** Makes an account's database the current one; another account's is closed. */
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
  // Whoever waited for a write as well may have begun the next one before this goes on.
  while (isDBBusy()) await waitDBNotBusy();
  const database = await createAndOpenDatabase(identify);
  for (const callback of initedCallbacks) await callback(identify);
  reportLoss(database);
  PERF_MARK("databaseInitEnd", "databaseInitBegin", "databaseInitTime");
  return database;
}

/** Opens the database of the account that logs in, and tells the stores. One login at a time. */
export function initUserDatabase(identify: string): Promise<UserDatabase> {
  const init = latestInit.then(() => openForLogin(identify));
  latestInit = init.catch(() => {});
  return init;
}

/** Calls back after every opening for a login; false when the callback is in the list already. */
export function setCallbackOnInitedDatabase(callback: InitedCallback): boolean {
  if (initedCallbacks.has(callback)) return false;
  initedCallbacks.add(callback);
  return true;
}

/** Like `setCallbackOnInitedDatabase`, for a service that may stop. */
export function onInitedDatabase(callback: InitedCallback): Stop {
  setCallbackOnInitedDatabase(callback);
  return () => initedCallbacks.delete(callback);
}

/** Calls back when the current database has lost its content. Whoever has some in memory writes it again. */
export function onLostDatabase(callback: () => unknown): Stop {
  lossCallbacks.add(callback);
  return () => lossCallbacks.delete(callback);
}

/**
 * The way of all batch writes. They go into the database of the account whose records they hold: when
 * another account has logged in meanwhile, nothing is written.
 *
 * @param identify the account of the store that writes
 * @returns whether the database was there to be written
 */
export async function writeToDatabase(
  identify: string | undefined,
  write: (database: UserDatabase) => PromiseLike<unknown>,
): Promise<boolean> {
  const database = current;
  if (!database?.isInUse || database.identify !== identify) return false;
  beginDBBusyTask();
  try {
    // The browser closes it by itself when a write finds no room on the disk.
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

/** The row itself is at fault; anything else, such as a full disk, concerns all of them. */
const isRefusal = ({ name }: Error): boolean => name === "ConstraintError" || name === "DataError";

const withoutEmpty = (row: StoredRow, fields: readonly string[]): StoredRow =>
  fields.some((field) => row[field] === "")
    ? Object.fromEntries(
        Object.entries(row).filter(([name, value]) => value !== "" || !fields.includes(name)),
      )
    : row;

/**
 * Puts rows into a table. A refused row takes no other with it, and an empty text counts as no value
 * where values must be unique.
 *
 * @returns how many rows were refused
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
