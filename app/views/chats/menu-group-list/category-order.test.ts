/*
 * Checks where a moved category ends up and how the result is numbered for the settings.
 */
import { expect, test } from "vitest";
import { moveCategory, toCategorySettings } from "./category-order";

/** "c" is a built-in category, which is sorted last regardless of its order. */
const categories = [10, 20, 5].map((order, place) => ({
  ...{ id: "abc".charAt(place), title: "", list: [], key: place, order },
}));

// For "cab", "c" goes from place 2 to 0, in front of the others "ab".
test.each([
  ["the last one to the top", "c", "a", "cab"],
  ["the first one to the end", "a", "c", "bca"],
  ["the middle one up", "b", "a", "bac"],
  ["onto itself", "b", "b", "abc"],
])("moving categories: %s", (_, moved, target, order) => {
  const result = moveCategory(categories, moved, target);
  expect(result.map(({ id }) => id).join("")).toBe(order);
  // Moving onto itself returns the input, which still has the orders 10, 20 and 5.
  if (moved === target) return;
  expect(Object.values(toCategorySettings(result)).map((entry) => entry.order)).toEqual([1, 2, 3]);
});
