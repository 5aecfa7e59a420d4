/*
 * Runs `toBorder` and `publishInPage` together without Electron: `api` is wrapped, copied by
 * `carry` and published once as the global `testAPI`, which the tests call as a page would.
 * `listeners` shows which functions arrived on the other side. It is shared by the tests and
 * therefore emptied after each one.
 */
import { afterEach, expect, test } from "vitest";
import { publishInPage, toBorder } from "./border";

/** Copies values as Electron does between script worlds: functions become new proxy functions. */
function carry(value: unknown): unknown {
  // Arguments and results are copied too, so a listener passed twice arrives as two different
  // functions.
  if (typeof value === "function") return (...args: unknown[]) => carry(value(...args.map(carry)));
  if (value instanceof Promise) return value.then(carry);
  if (Array.isArray(value)) return value.map(carry);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, it]) => [name, carry(it)]));
}

interface Published {
  nested: { on(listener: () => void): void };
  off(listener: () => void): void;
  fail(): void;
  failLater(): Promise<void>;
  facts: { arch: string };
}
declare const testAPI: Published;

const listeners: (() => void)[] = [];
const missing = Object.assign(new Error("ENOENT: no such file"), { code: "ENOENT" });

const api: Published = {
  nested: { on: (listener) => void listeners.push(listener) },
  // An unknown listener gives index -1, which `>>> 0` turns into 4294967295. That is past the end,
  // so nothing is removed; a plain -1 would remove the last listener.
  off(listener) {
    listeners.splice(listeners.indexOf(listener) >>> 0, 1);
  },
  fail() {
    throw missing;
  },
  failLater: () => Promise.reject(missing),
  facts: { arch: "x64" },
};

const carried = carry(toBorder({ testAPI: api }));
// The real function is passed to the page as source text, too.
const publish: (objects: unknown) => void = new Function(`return ${publishInPage}`)();
publish(carried);

afterEach(() => void listeners.splice(0));

test("a listener can be removed with the same function on the other side", () => {
  const calls: string[] = [];
  const first = () => calls.push("first");
  const second = () => calls.push("second");
  testAPI.nested.on(first);
  testAPI.nested.on(second);
  testAPI.off(first);
  // This function was never added, so removing it must leave `second` in place.
  testAPI.off(() => {});
  for (const listener of listeners) listener();
  expect(calls).toEqual(["second"]);
});

test("errors keep their message and code on the other side", async () => {
  expect(() => testAPI.fail()).toThrow(
    expect.objectContaining({ code: "ENOENT", message: missing.message }),
  );
  await expect(testAPI.failLater()).rejects.toMatchObject({ code: "ENOENT" });
});

test("published objects are read-only", () => {
  expect(testAPI.facts.arch).toBe("x64");
  // `Reflect.set` reports a refused write as false, where an assignment in strict mode would
  // throw.
  expect(Reflect.set(testAPI, "off", null)).toBe(false);
  expect(Reflect.set(testAPI.facts, "arch", "arm")).toBe(false);
  expect(Reflect.set(globalThis, "testAPI", {})).toBe(false);
});
