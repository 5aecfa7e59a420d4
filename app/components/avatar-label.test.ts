/*
 * Checks the crowd levels of labels and the letter sizes that follow from them.
 */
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

// The width can decide instead of the level: "ABCD" has level 1, which alone would give round(20 ×
// 0.85) = 17, but gets 12.
test.each([
  ["AB", 20],
  ["ABC", 17],
  ["小明", 17],
  ["ABCDEFG", 13],
  ["ABCD", 12],
  ["QA组", 11],
])("%s fits into an avatar of 40 px with letters of %i px", (label, size) =>
  expect(labelFontSize(label, 40)).toBe(size),
);
