/**
 * Local storage for values of any type. Texts are stored unchanged and parsed as JSON when read, so
 * "123" is returned as a number.
 */
import { parseValue } from "./parse-value";

/** Throws an error if the storage is full. */
export function setStoreItem(key: string, value: unknown): void {
  const text = typeof value === "string" ? value : JSON.stringify(value);
  if (text === undefined) localStorage.removeItem(key);
  else localStorage.setItem(key, text);
}

export function getStoreItem(key: string, defaultValue?: unknown): unknown {
  const text = localStorage.getItem(key);
  return (text === null ? null : parseValue(text)) ?? defaultValue;
}

export const removeStoreItem = (key: string): void => localStorage.removeItem(key);

export const clearStore = (): void => localStorage.clear();

export const getStoreLength = (): number => localStorage.length;

export function storeForEach(callback: (value: unknown, key: string, index: number) => void): void {
  const length = getStoreLength();
  for (let index = 0; index < length; index++) {
    const key = localStorage.key(index);
    if (key !== null) callback(getStoreItem(key), key, index);
  }
}

export function storeGetAll(): Record<string, unknown> {
  const all: Record<string, unknown> = {};
  storeForEach((value, key) => {
    all[key] = value;
  });
  return all;
}

const store = Object.freeze({
  set: setStoreItem,
  get: getStoreItem,
  remove: removeStoreItem,
  clear: clearStore,
  forEach: storeForEach,
  length: getStoreLength,
  all: storeGetAll,
});

export default store;
