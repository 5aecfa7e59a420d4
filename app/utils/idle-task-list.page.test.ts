import { expect, test, vi } from "vitest";
import { IdleTaskList } from "./idle-task-list";

test("tasks run when the page is idle and report how they ended", async () => {
  const list = new IdleTaskList();
  const sum = list.requestAndWait((a: number, b: number) => a + b, { params: [1, 2] });
  const failing = list.requestAndWait(() => Promise.reject(new Error("broken")), { timeout: 50 });
  expect(list.size).toBe(2);
  await Promise.all([expect(sum).resolves.toBe(3), expect(failing).rejects.toThrow("broken")]);
  expect(list.size).toBe(0);
});

test("a cancelled task never runs, and its promise rejects", async () => {
  const list = new IdleTaskList();
  const run = vi.fn();
  const waiting = list.requestAndWait(run);
  const id = list.request(run);
  expect([list.cancel(id), list.cancel(id)]).toEqual([true, false]);
  list.cancelAll();
  await expect(waiting).rejects.toThrow("Idle task canceled.");
  await new Promise((resolve) => requestIdleCallback(resolve));
  expect(run).not.toHaveBeenCalled();
});
