/**
 * The storage of the window for extensions. It doesn't contain the saved accounts, whose keys allow
 * a login, nor the records of the extensions themselves.
 */
import type * as wholeStore from "@/utils/store";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

const PRIVATE_KEY = /^(?:USER::|USER_LIST$|loginedUsers$|EXTENSIONS?::)/;

const isPrivate = (key: string): boolean => PRIVATE_KEY.test(key);

const getKeys = (): string[] => Object.keys(localStorage).filter((key) => !isPrivate(key));

const members = {
  set(key: string, value: unknown): void {
    if (isPrivate(key)) throw new Error(`Extensions can't change the stored entry "${key}".`);
    setStoreItem(key, value);
  },
  get: (key: string, defaultValue?: unknown): unknown =>
    isPrivate(key) ? defaultValue : getStoreItem(key, defaultValue),
  remove(key: string): void {
    if (!isPrivate(key)) removeStoreItem(key);
  },
  clear(): void {
    for (const key of getKeys()) removeStoreItem(key);
  },
  forEach(callback: (value: unknown, key: string, index: number) => void): void {
    for (const [index, key] of getKeys().entries()) callback(getStoreItem(key), key, index);
  },
  length: (): number => getKeys().length,
  all: (): Record<string, unknown> =>
    Object.fromEntries(getKeys().map((key) => [key, getStoreItem(key)])),
};

/** Has the same members as the client's own module. */
export const store: typeof wholeStore = {
  default: members,
  setStoreItem: members.set,
  getStoreItem: members.get,
  removeStoreItem: members.remove,
  clearStore: members.clear,
  storeForEach: members.forEach,
  getStoreLength: members.length,
  storeGetAll: members.all,
};
