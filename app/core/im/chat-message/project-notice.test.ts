import { expect, test } from "vitest";
import { findTask } from "./project-notice";

test.each([
  ["kanvo-story-opened", "", "review"],
  ["kanvo-feedback-FromBug", "", "review"],
  ["kanvo-task-opened", "", "view"],
  ["kanvo-task-assigned", "", "process"],
  ["kanvo-story-reviewed", "Clarify,2", "process"],
  ["kanvo-story-reviewed", "pass,clarify", "view"],
  ["kanvo-bug", "", "view"],
])("%s with the result '%s' is a task for %s", (kind, extra, task) => {
  expect(findTask(kind, extra)).toBe(task);
});
