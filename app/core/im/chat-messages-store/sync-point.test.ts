import { expect, test } from "vitest";
import { SyncPoint } from "./sync-point";

test("the sync point only follows new messages after all missed ones have arrived", () => {
  const sync = new SyncPoint();
  sync.reset(100);
  sync.see(150);
  expect([sync.arrive(151), sync.value]).toEqual([true, 100]);
  // The first reply was lost, and so was the connection.
  sync.beginConnection();
  expect(sync.arrive(120)).toBe(true);
  sync.complete(sync.held);
  expect(sync.value).toBe(151);
  expect([sync.arrive(152), sync.arrive(152), sync.arrive(130)]).toEqual([true, false, false]);
  expect(sync.value).toBe(152);
});

test("a message without a reply holds the sync point until it has been requested", () => {
  const sync = new SyncPoint();
  sync.reset(100);
  sync.complete([]);
  sync.arrive(110);
  const answered = sync.hold();
  sync.hold();
  sync.arrive(112);
  sync.release(answered);
  expect(sync.value).toBe(110);
  const { held } = sync;
  const later = sync.hold();
  sync.arrive(111);
  sync.complete(held);
  expect(sync.value).toBe(112);
  sync.release(later);
  expect(sync.value).toBe(112);
});

test("an empty database has no missed messages", () => {
  const sync = new SyncPoint();
  sync.reset(undefined);
  expect(sync.value).toBeUndefined();
  sync.see(50);
  sync.complete([]);
  expect(sync.value).toBe(50);
});
