/** Accounts that have logged in on this computer. They are shared by all windows. */
import { events } from "@/core/events";
import { isRecord } from "@/utils/is-record";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

/** Saved data of an account, from which a `User` can be created. */
export interface SavedUser extends Readonly<Record<string, unknown>> {
  readonly identify: string;
  readonly rememberMe: unknown;
  readonly account?: string;
  readonly server?: string;
  readonly authKey?: string;
  readonly lastLoginTime?: number;
}

export interface SavableUser {
  readonly savedAs: string;
  readonly rememberMe: boolean;
  /**
   * Another account has logged in since. Changes are still saved, but the next start uses the newer
   * account.
   */
  readonly isReplaced?: boolean;
  plain(): Record<string, unknown>;
}

declare module "@/core/events" {
  interface EventMap {
    /** An account was saved or removed, or its key was deleted. */
    "user.store.change": [identify: string];
  }
}

const USER_LIST = "USER_LIST";
const keyOf = (identify: string): string => `USER::${identify}`;

/** Returns the time at which each account was last saved, in milliseconds. */
export function getAllUsersFromStore(): Record<string, number> {
  const list = getStoreItem(USER_LIST);
  return isRecord(list) ? (list as Record<string, number>) : {};
}

/**
 * Returns the current time. If the clock was set back, returns a time after that of all other
 * accounts.
 */
export function getLatestTime(identify: string): number {
  const others = Object.entries(getAllUsersFromStore()).filter(([other]) => other !== identify);
  return Math.max(Date.now(), ...others.map(([, time]) => (Number(time) || 0) + 1));
}

/**
 * Cached fields that aren't saved if the storage is full, in this order. The next login restores
 * them.
 */
const EXPENDABLE = ["deptsCache", "rolesCache", "apiScheme"];

function saveWithinLimits(key: string, record: Record<string, unknown>): void {
  try {
    setStoreItem(key, record);
  } catch (error) {
    const [first] = EXPENDABLE.filter((name) => record[name] !== undefined);
    if (first === undefined) throw error;
    const { [first]: _, ...smaller } = record;
    saveWithinLimits(key, smaller);
  }
}

/** Keys that a replaced user, who still has them, must not save again. */
const forgottenKeys = new Set<unknown>();

export function saveUserToStore(user: SavableUser): void {
  const { savedAs } = user;
  if (!savedAs) throw new Error("Cannot save user, because user.identify property is not defined.");
  const { authKey, ...record } = user.plain();
  const hasUsableKey = user.rememberMe && !(user.isReplaced && forgottenKeys.has(authKey));
  saveWithinLimits(keyOf(savedAs), hasUsableKey ? { ...record, authKey } : record);
  const list = getAllUsersFromStore();
  if (!user.isReplaced || list[savedAs] === undefined) {
    setStoreItem(USER_LIST, { ...list, [savedAs]: getLatestTime(savedAs) });
  }
  events.emit("user.store.change", savedAs);
}

/** Old records don't contain `rememberMe`, because all accounts were remembered. */
export function getUserFromStore(identify: string): SavedUser | null | undefined {
  if (!identify) return null;
  const record = getStoreItem(keyOf(identify));
  return isRecord(record) ? { rememberMe: true, ...record, identify } : undefined;
}

/** Deletes the account's saved key, unless a newer one was saved in the meantime. */
export function forgetSavedKey(identify: string, key: string): void {
  const record = getStoreItem(keyOf(identify));
  if (!isRecord(record) || record.authKey !== key) return;
  forgottenKeys.add(key);
  const { authKey: _, ...others } = record;
  setStoreItem(keyOf(identify), others);
  events.emit("user.store.change", identify);
}

/** Returns all saved accounts, sorted by their last login. */
export function getUserListFromStore(): SavedUser[] {
  const list = getAllUsersFromStore();
  const found = Object.keys(list).map(
    (identify) => [identify, getUserFromStore(identify)] as const,
  );
  const lost = found.filter(([, user]) => !user).map(([identify]) => identify);
  if (lost.length > 0) {
    const kept = Object.entries(list).filter(([identify]) => !lost.includes(identify));
    setStoreItem(USER_LIST, Object.fromEntries(kept));
  }
  return found
    .flatMap(([, user]) => user ?? [])
    .sort((a, b) => (b.lastLoginTime ?? 0) - (a.lastLoginTime ?? 0));
}

/** Only for development, where a reload logs in this window's own account again. */
function isTakenByOtherWindow(identify: string): boolean {
  if (!pageEnvironment.HOT) return false;
  const logined = getStoreItem("loginedUsers");
  const window = isRecord(logined) ? logined[identify] : undefined;
  return Boolean(window) && window !== pageEnvironment.WIN_NAME;
}

/** Returns the account that was saved last, except for the excluded ones. */
export function getLastUserFromStore(
  excluded: Iterable<string> = [],
): SavedUser | null | undefined {
  const skipped = new Set(excluded);
  const [latest] = Object.entries(getAllUsersFromStore())
    .filter(([identify, time]) => time > 0 && !skipped.has(identify))
    .filter(([identify]) => !isTakenByOtherWindow(identify))
    .sort(([, a], [, b]) => b - a);
  return latest ? getUserFromStore(latest[0]) : null;
}

export function removeUserFromStore(identify: string): void {
  if (!identify) throw new Error("Cannot remove user, because identify is not defined.");
  removeStoreItem(keyOf(identify));
  const { [identify]: listed, ...others } = getAllUsersFromStore();
  if (listed !== undefined) setStoreItem(USER_LIST, others);
  events.emit("user.store.change", identify);
}

/** Everything that is saved about an account, except for the expendable fields. */
export interface AccountCopy {
  readonly identify: string;
  /** The time at which the account was last saved. */
  readonly time: number;
  readonly record: Readonly<Record<string, unknown>>;
}

export function copyAccount(identify: string): AccountCopy | undefined {
  const record = getStoreItem(keyOf(identify));
  if (!isRecord(record)) return undefined;
  const kept = Object.entries(record).filter(([name]) => !EXPENDABLE.includes(name));
  const time = getAllUsersFromStore()[identify] ?? 0;
  return { identify, time, record: Object.fromEntries(kept) };
}

/** Saves copied accounts again, unless they are still saved. */
export function restoreAccounts(copies: readonly AccountCopy[]): void {
  const lost = copies.filter(({ identify }) => !getUserFromStore(identify));
  for (const { identify, record } of lost) setStoreItem(keyOf(identify), record);
  const times = lost.map(({ identify, time }) => [identify, time]);
  setStoreItem(USER_LIST, { ...getAllUsersFromStore(), ...Object.fromEntries(times) });
}

const userStore = {
  get allUsers() {
    return getAllUsersFromStore();
  },
  getUser: getUserFromStore,
  get userList() {
    return getUserListFromStore();
  },
  saveUser: saveUserToStore,
  removeUser: removeUserFromStore,
  getLastUser: getLastUserFromStore,
};

export default userStore;
