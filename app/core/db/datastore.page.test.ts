/*
 * Checks what subscribers of a store hear and what remains after a change of account. Time is
 * faked, because notifications and the saving of recently read keys are both delayed, and
 * `localStorage` is cleared so that no list saved by an earlier test is loaded.
 */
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

test("several changes cause one notification for each subscriber, in its own format", () => {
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
  // Subscribers to any change come first, then those of each changed key in order of subscription.
  // Key 2 hasn't changed, so its place is undefined.
  expect(heard).toEqual([
    ["any", [{ id: 1, name: "new" }, { id: 3 }]],
    ["some", [{ id: 1, name: "new" }, undefined]],
    ["one", { id: 1, name: "new" }],
  ]);
});

test("a listener that fails or stores records doesn't affect other notifications", () => {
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
  // Record 2 is stored during delivery and goes into the next batch, 100 ms later. The error
  // surfaces only after -1 has been heard.
  expect(heard).toEqual([1, -1, 2]);
});

test("urgent records are published immediately, together with waiting ones", () => {
  const store = makeStore();
  const heard = vi.fn();
  store.subscribeAny(heard);
  store.store({ id: 1 });
  store.channel.publishNow({ id: 2 });
  expect(heard.mock.calls).toEqual([[[{ id: 1 }, { id: 2 }]]]);
  vi.advanceTimersByTime(1000);
  expect(heard).toHaveBeenCalledTimes(1);
});

test("records are marked as expired after a login of the same account, and removed for another account", () => {
  const store = makeStore({ recordRecentAccess: 2 });
  const heard = vi.fn();
  store.subscribeAny(heard);
  store.store([{ id: 1 }, { id: 2 }, { id: 3 }]);
  store.getItemsFromCache([1, 2, 3, 1, 9]);
  // With a limit of 2, the list goes from [1] to [2, 1], [3, 2] and [1, 3]. Key 9 isn't cached and
  // doesn't count.
  expect(store.recentAccessList).toEqual([1, 3]);
  expect(store.reset("a")).toBe(false);
  expect(store.getItemFromCache(2)).toEqual({ id: 2, expired: true });
  expect(store.reset("b")).toBe(true);
  vi.advanceTimersByTime(5000);
  expect([store.size, store.recentAccessList, heard.mock.calls]).toEqual([0, [], []]);
  store.reset("a");
  // Reading record 2 above made the list [2, 1]. The change to `b` cancelled the delayed save and
  // saved at once under `a`, so the list is found again here.
  expect(store.recentAccessList).toEqual([2, 1]);
});

test("a damaged list of recent accesses is replaced by an empty one", () => {
  localStorage.setItem("DATASTORE::b::Member", "{broken");
  const store = makeStore({ recordRecentAccess: 2 });
  store.reset("b");
  expect(store.recentAccessList).toEqual([]);
});
