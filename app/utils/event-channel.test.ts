import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DelayAction } from "./delay-action";
import { EventChannel } from "./event-channel";
import { QuietTimer } from "./quiet-timer";
import { throttle } from "./throttle";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("several events cause one notification each, with the latest arguments", () => {
  const channel = new EventChannel<[value: number], [event: string, value: number]>({
    passEventToListener: true,
  });
  const heard: unknown[] = [];
  channel.subscribe("a", (...args) => heard.push(args));
  channel.subscribeAny((...args) => heard.push(["any", ...args]));
  channel.publish("a", 1);
  vi.advanceTimersByTime(400);
  channel.publish(["b", "a"], (event) => (event === "a" ? 2 : 3));
  vi.advanceTimersByTime(499);
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(heard).toEqual([
    ["any", "a", 2],
    ["a", 2],
    ["any", "b", 3],
  ]);
});

test("a failing listener doesn't affect the others, and events from listeners are delivered next", () => {
  const channel = new EventChannel<[value: number]>({ delayTime: 100 });
  const heard: number[] = [];
  channel.subscribe("a", () => {
    throw new Error("first");
  });
  channel.subscribe("a", (value) => {
    heard.push(value);
    if (value < 3) channel.publish("a", value + 1);
  });
  channel.publish("a", 1);
  for (const _ of [1, 2, 3]) expect(() => vi.advanceTimersByTime(100)).toThrow("first");
  vi.advanceTimersByTime(1000);
  expect(heard).toEqual([1, 2, 3]);
});

test("a subscriber that is removed during a delivery isn't called", () => {
  const channel = new EventChannel();
  const late = vi.fn();
  channel.subscribeAny(() => channel.unsubscribe(id));
  const id = channel.subscribe("a", late);
  channel.publishNow("a");
  expect(late).not.toHaveBeenCalled();
  expect(channel.unsubscribe([id, id])).toEqual([false, false]);
});

test("events are also delivered during a continuous stream, after a maximum delay", () => {
  const heard = vi.fn();
  const channel = new EventChannel({ delayTime: 500, longestWait: 1000 });
  channel.subscribe("a", heard);
  const save = vi.fn();
  const saving = new QuietTimer(save, { pause: 500, longestWait: 2000 });
  for (let time = 0; time < 4000; time += 100) {
    channel.publish("a", time);
    saving.restart();
    vi.advanceTimersByTime(100);
  }
  expect(heard.mock.calls).toEqual([[900], [1900], [2900], [3900]]);
  expect(save).toHaveBeenCalledTimes(2);
});

test("a delayed action runs once with the latest arguments, and can be run immediately", () => {
  const run = vi.fn((text: string) => text.length);
  const done = vi.fn();
  const action = new DelayAction(run, 100, done);
  action.do("a");
  action.do("bb");
  expect(action.isDone).toBe(false);
  vi.advanceTimersByTime(100);
  expect([run.mock.calls, done.mock.calls, action.isDone]).toEqual([[["bb"]], [[2]], true]);
  action.do("c");
  action.doIm("now");
  vi.advanceTimersByTime(1000);
  expect(run.mock.calls).toEqual([["bb"], ["now"]]);
});

test("a call from within the delayed action schedules it again", () => {
  let runs = 0;
  const action: DelayAction<[], void> = new DelayAction(() => {
    runs += 1;
    if (runs === 1) action.do();
  });
  action.do();
  vi.advanceTimersByTime(100);
  expect([runs, action.isDone]).toEqual([1, false]);
  vi.advanceTimersByTime(100);
  expect([runs, action.isDone]).toEqual([2, true]);
});

test("an action that waits for idle time doesn't block later calls", () => {
  vi.stubGlobal("requestIdleCallback", (whenIdle: () => void) => setTimeout(whenIdle, 50));
  const run = vi.fn();
  const action = new DelayAction<[text: string]>(run, 100, null, true);
  action.do("first");
  vi.advanceTimersByTime(120);
  action.do("second");
  vi.advanceTimersByTime(1000);
  expect(run.mock.calls).toEqual([["first"], ["second"]]);
  vi.unstubAllGlobals();
});

test("throttle runs the first call immediately and delays the next", () => {
  const run = vi.fn();
  const throttled = throttle(run, 1000);
  throttled(1);
  vi.advanceTimersByTime(300);
  throttled(2);
  vi.advanceTimersByTime(299);
  expect(run.mock.calls).toEqual([[1]]);
  vi.advanceTimersByTime(1);
  expect(run.mock.calls).toEqual([[1], [2]]);
});
