/*
 * Runs write queues on fake timers with stub writers that succeed, fail or stay pending, to check
 * when rows are written and what happens to them after an error.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WriteQueue } from "./write-queue";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
});

test("on a full disk, rows are kept in memory and saved when there is space again", async () => {
  let hasRoom = false;
  const written: [number, string][] = [];
  const queue = new WriteQueue<number, string>({
    async write(rows) {
      if (!hasRoom) throw new DOMException("full", "QuotaExceededError");
      written.push(...rows);
    },
    batchSize: 2,
  });
  for (const key of [1, 2, 3]) queue.add(key, "old");
  await vi.advanceTimersByTimeAsync(300);
  expect([written, queue.size]).toEqual([[], 3]);
  // This replaces the waiting "old" and restarts the 200 ms pause, so the next attempt comes
  // before the retry after 2 seconds.
  queue.add(2, "new");
  hasRoom = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect(Object.fromEntries(written)).toEqual({ 1: "old", 2: "new", 3: "old" });
});

test("a continuous stream of rows is saved every second", async () => {
  const write = vi.fn(async () => {});
  const queue = new WriteQueue<number, number>({ write });
  for (let key = 0; key < 25; key++) {
    queue.add(key, key);
    await vi.advanceTimersByTimeAsync(100);
  }
  // Rows arrive every 100 ms, so the pause never elapses. The longest wait of 1000 ms triggers
  // both writes within 2500 ms.
  expect(write).toHaveBeenCalledTimes(2);
});

test("rows of the previous account aren't written to the next one's database", async () => {
  let fail: (error: Error) => void = () => {};
  const write = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
  const queue = new WriteQueue<number, string>({ write });
  queue.add(1, "theirs");
  const flushed = queue.flush();
  // Clearing during the write changes the generation, so the failed batch isn't put back.
  queue.clear();
  fail(new Error("closed"));
  await flushed;
  expect(queue.size).toBe(0);
});
