import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DataStore } from "./datastore";

interface Item {
  id: number;
  name?: string;
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
});
afterEach(() => {
  vi.useRealTimers();
});

const makeStore = (options = {}) =>
  new DataStore<Item>("Member", "a", { channelDelayTime: 100, ...options });

test("each subscriber hears once of a burst, in its own form", () => {
  const store = makeStore();
  const heard: unknown[] = [];
  store.subscribe([1, 2], (items) => heard.push(["some", items]));
  store.subscribe(1, (item) => heard.push(["one", item]));
  store.subscribeAny((items) => heard.push(["any", items]));
  store.store({ id: 1, name: "old" });
  store.store([{ id: 3 }, { id: 1, name: "new" }]);
  vi.advanceTimersByTime(99);
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(heard).toEqual([
    ["any", [{ id: 1, name: "new" }, { id: 3 }]],
    ["some", [{ id: 1, name: "new" }, undefined]],
    ["one", { id: 1, name: "new" }],
  ]);
});

test("a listener that fails or stores records costs nobody a notice", () => {
  const store = makeStore();
  const heard: number[] = [];
  store.subscribe(1, () => {
    store.store({ id: 2 });
    throw new Error("broken view");
  });
  store.subscribeAny((items) => heard.push(...items.map(({ id }) => id)));
  store.subscribe(1, ({ id }) => heard.push(-id));
  store.store({ id: 1 });
  expect(() => vi.advanceTimersByTime(100)).toThrow("broken view");
  vi.advanceTimersByTime(100);
  expect(heard).toEqual([1, -1, 2]);
});

test("records to be seen at once don't wait, and take along what waits", () => {
  const store = makeStore();
  const heard = vi.fn();
  store.subscribeAny(heard);
  store.store({ id: 1 });
  store.channel.publishNow({ id: 2 });
  expect(heard.mock.calls).toEqual([[[{ id: 1 }, { id: 2 }]]]);
  vi.advanceTimersByTime(1000);
  expect(heard).toHaveBeenCalledTimes(1);
});

test("the same account keeps its records as expired, another one begins empty", () => {
  const store = makeStore({ recordRecentAccess: 2 });
  const heard = vi.fn();
  store.subscribeAny(heard);
  store.store([{ id: 1 }, { id: 2 }, { id: 3 }]);
  store.getItemsFromCache([1, 2, 3, 1, 9]);
  expect(store.recentAccessList).toEqual([1, 3]);
  expect(store.reset("a")).toBe(false);
  expect(store.getItemFromCache(2)).toEqual({ id: 2, expired: true });
  expect(store.reset("b")).toBe(true);
  vi.advanceTimersByTime(5000);
  expect([store.size, store.recentAccessList, heard.mock.calls]).toEqual([0, [], []]);
  store.reset("a");
  expect(store.recentAccessList).toEqual([2, 1]);
});

test("a damaged list of recent entries begins anew", () => {
  localStorage.setItem("DATASTORE::b::Member", "{broken");
  const store = makeStore({ recordRecentAccess: 2 });
  store.reset("b");
  expect(store.recentAccessList).toEqual([]);
});
