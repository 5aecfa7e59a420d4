import { expect, test } from "vitest";
import { crowdLevel, labelFontSize } from "./avatar-label";

test.each([
  ["AB", 0],
  ["ABC", 1],
  ["iii", 0],
  ["小明", 1],
  ["王小明", 2],
  ["A B C", 2],
  ["ABCDEFG", 2],
  [":smile::cry:", 1],
  [" ABCD ", 1],
])("crowd level of %s: %i", (label, level) => expect(crowdLevel(label)).toBe(level));

test("letters shrink with the crowd", () => {
  expect(([0, 1, 2] as const).map((level) => labelFontSize(40, level))).toEqual([20, 17, 13]);
});
