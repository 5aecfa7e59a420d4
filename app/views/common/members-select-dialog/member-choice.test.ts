import { expect, test } from "vitest";
import { areAllChosen, invertShown, toggleAll, toggleMember } from "./member-choice";

test("members selected in another list stay selected, in the order of selection", () => {
  const chosen = toggleMember(toggleMember([5], 3), 9);
  expect(chosen).toEqual([5, 3, 9]);
  expect(toggleMember(chosen, 3)).toEqual([5, 9]);

  const shown = [1, 3];
  expect(toggleAll(chosen, shown)).toEqual([5, 3, 9, 1]);
  expect(toggleAll([5, 3, 9, 1], shown)).toEqual([5, 9]);
  expect(invertShown(chosen, shown)).toEqual([5, 9, 1]);
  expect(areAllChosen([5, 9, 1], shown)).toBe(false);
  expect(areAllChosen([5], [])).toBe(false);
});
