/*
 * Checks that cutting loses no text, splits no character and keeps parts within their limit.
 */
import { expect, test } from "vitest";
import { cutText } from "./cut-text";

test.each([
  ["short lines", "a line\n".repeat(9000)],
  ["a long line without a line break", "🍂".repeat(12_345)],
  ["a long line whose parts would start within a character", `a${"🍂".repeat(12_345)}`],
  ["no text", ""],
])("the parts of %s form the text again, and none starts within a character", (_, text) => {
  const parts = cutText(text);
  expect(parts.map((part) => part.text).join("")).toBe(text);
  // A part that ends with a high surrogate would have lost the second half of its character.
  expect(parts.filter((part) => /[\ud800-\udbff]$/.test(part.text))).toEqual([]);
  expect(Math.max(0, ...parts.map((part) => part.text.length))).toBeLessThanOrEqual(10_000);
});

test("a run of skin tones, which would block the window, is cut into small parts", () => {
  // Each skin tone takes two code units, so 2,000 units in parts of 500 make four.
  expect(cutText("🏻".repeat(1000))).toHaveLength(4);
});
