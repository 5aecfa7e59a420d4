/*
 * Checks the close rules as plain functions, with the clock passed in as a number, so no window or
 * timer is needed.
 */
import { expect, test } from "vitest";
import { answerChildWindowClose, answerMainWindowClose } from "./close-rules";

const now = 100_000;

// Each state overrides the usual one below. The limit is exclusive: 999 ms after the last request
// still counts as a repeat, 1000 ms doesn't. A crashed page wins even over a repeat after 10 ms.
test.each([
  ["once", {}, "askPage"],
  ["twice within a second", { lastRequestCloseTime: now - 999 }, "askToQuit"],
  ["again after a second", { lastRequestCloseTime: now - 1000 }, "askPage"],
  ["with a question of its own", { closeConfirm: "Really?" }, "askToClose"],
  ["without a question", { closeConfirm: false }, "close"],
  ["after its page has crashed", { isPageGone: true, lastRequestCloseTime: now - 10 }, "close"],
])("closing a main window %s", (_, state, answer) => {
  const usual = { closeConfirm: true, isPageGone: false, lastRequestCloseTime: 0, now };
  expect(answerMainWindowClose({ ...usual, ...state })).toBe(answer);
});

test.each([
  [{ closeConfirm: true, isPageGone: false }, "askToClose"],
  [{ closeConfirm: true, isPageGone: true }, "close"],
  [{ closeConfirm: false, isPageGone: false }, "close"],
])("closing a child window: %o", (state, answer) => {
  expect(answerChildWindowClose(state)).toBe(answer);
});
