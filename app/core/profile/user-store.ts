/** The accounts that have logged in on this machine. All windows share them. */
import { isRecord } from "@/utils/is-record";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

/** An account as it was saved; `User` makes a record of it. */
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
  plain(): Record<string, unknown>;
}

const USER_LIST = "USER_LIST";
const keyOf = (identify: string): string => `USER::${identify}`;

/** When each account was saved last, in milliseconds. */
export function getAllUsersFromStore(): Record<string, number> {
  const list = getStoreItem(USER_LIST);
  return isRecord(list) ? (list as Record<string, number>) : {};
}

/** The present time, or just after all other accounts when the clock was set back since. */
export function getLatestTime(identify: string): number {
  const others = Object.entries(getAllUsersFromStore()).filter(([other]) => other !== identify);
  return Math.max(Date.now(), ...others.map(([, time]) => (Number(time) || 0) + 1));
}

/** Caches that the next login fills again, in the order in which they may go. */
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

export function saveUserToStore(user: SavableUser): void {
  const { savedAs } = user;
  if (!savedAs) throw new Error("Cannot save user, because user.identify property is not defined.");
  const { authKey, ...record } = user.plain();
  saveWithinLimits(keyOf(savedAs), user.rememberMe ? { ...record, authKey } : record);
  setStoreItem(USER_LIST, { ...getAllUsersFromStore(), [savedAs]: getLatestTime(savedAs) });
}

/** A record without the field is from a time when everybody was remembered. */
export function getUserFromStore(identify: string): SavedUser | null | undefined {
  if (!identify) return null;
  const record = getStoreItem(keyOf(identify));
  return isRecord(record) ? { rememberMe: true, ...record, identify } : undefined;
}

/** Or every start would log in with it again. A mistyped key leaves the saved one alone. */
export function forgetRefusedKey(identify: string, refusedKey: string): void {
  const record = getStoreItem(keyOf(identify));
  if (!isRecord(record) || record.authKey !== refusedKey) return;
  const { authKey: _, ...others } = record;
  setStoreItem(keyOf(identify), others);
}

/** All saved accounts, the one that logged in last first. */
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

/** While developing, a reload brings back the account of this very window. */
function isTakenByOtherWindow(identify: string): boolean {
  if (!pageEnvironment.HOT) return false;
  const logined = getStoreItem("loginedUsers");
  const window = isRecord(logined) ? logined[identify] : undefined;
  return Boolean(window) && window !== pageEnvironment.WIN_NAME;
}

/** The account saved last, leaving out some. */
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
