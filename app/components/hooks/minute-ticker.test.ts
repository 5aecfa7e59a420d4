import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { currentTick, subscribeMinutes, unsubscribeMinutes } from "./minute-ticker";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("calls each subscriber after its own interval, with one timer that stops with the last subscriber", () => {
  const start = currentTick();
  const every: number[] = [];
  const fifth: number[] = [];
  const first = subscribeMinutes((tick) => every.push(tick - start));
  vi.advanceTimersByTime(3 * 60_000);
  const second = subscribeMinutes((tick) => fifth.push(tick - start), 5);
  expect(vi.getTimerCount()).toBe(1);
  vi.advanceTimersByTime(10 * 60_000);
  expect(fifth).toEqual([8, 13]);
  expect(every).toHaveLength(13);

  unsubscribeMinutes(first);
  unsubscribeMinutes(second);
  expect(vi.getTimerCount()).toBe(0);
  vi.advanceTimersByTime(5 * 60_000);
  expect(currentTick() - start).toBe(13);
});
