/** Publishes the page bridge's objects: readable by every script of the page, changed by none. */

import type { Calls } from "@host/electron-types";
import type * as Electron from "electron";

function isPlain(value: unknown): value is object {
  if (Array.isArray(value)) return true;
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function freeze<T>(value: T): T {
  if (typeof value === "function") return Object.freeze(value);
  if (!isPlain(value) || Object.isFrozen(value)) return value;
  Object.freeze(value);
  for (const member of Object.values(value)) freeze(member);
  return value;
}

export const contextBridge = {
  exposeInMainWorld: (key: string, api: unknown): void => {
    if (Object.hasOwn(window, key))
      throw new Error(`Cannot bind an API on top of an existing property on the window object`);
    Object.defineProperty(window, key, { value: freeze(api), enumerable: true });
  },
} satisfies Calls<Pick<Electron.ContextBridge, "exposeInMainWorld">>;
