/*
 * Checks the order of calls, nested emitting, unsubscribing and errors on separate `Events`
 * instances.
 */
import { expect, test } from "vitest";
import { Events } from ".";

test("listeners are called synchronously and in order, and those of `once` only once", () => {
  const events = new Events();
  const heard: string[] = [];
  const first = events.on("a", () => heard.push("first"));
  events.once("a", () => {
    heard.push("once");
    // The subscription is removed before its listener runs, so this nested call reaches only
    // "first" and doesn't recurse.
    events.emit("a");
  });
  const cancelled = events.once("a", () => heard.push("cancelled"));
  events.off(cancelled, null, undefined);
  events.emit("a");
  expect(heard).toEqual(["first", "once", "first"]);
  // The repeated id is unknown by then and is skipped.
  events.off(first, first);
  events.emit("a");
  expect(heard).toHaveLength(3);
});

test("an exception in a listener reaches the caller of `emit`", () => {
  const events = new Events();
  events.on("a", () => {
    throw new Error("broken");
  });
  expect(() => events.emit("a")).toThrow("broken");
});
