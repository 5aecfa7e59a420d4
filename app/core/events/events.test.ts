import { expect, test } from "vitest";
import { Events } from ".";

test("listeners are called at once, in order, those of `once` a single time", () => {
  const events = new Events();
  const heard: string[] = [];
  const first = events.on("a", () => heard.push("first"));
  events.once("a", () => {
    heard.push("once");
    events.emit("a");
  });
  const cancelled = events.once("a", () => heard.push("cancelled"));
  events.off(cancelled, null, undefined);
  events.emit("a");
  expect(heard).toEqual(["first", "once", "first"]);
  events.off(first, first);
  events.emit("a");
  expect(heard).toHaveLength(3);
});

test("an exception reaches whoever emits", () => {
  const events = new Events();
  events.on("a", () => {
    throw new Error("broken");
  });
  expect(() => events.emit("a")).toThrow("broken");
});
