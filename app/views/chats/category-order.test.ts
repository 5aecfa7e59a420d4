import { expect, test } from "vitest";
import { moveCategory, toCategorySettings } from "./category-order";

const categories = ["a", "b", "c"].map((id, place) => ({
  ...{ id, title: id, list: [], key: place, order: 10 * place + 1 },
}));

test.each([
  ["the last to the top", "c", "a", "cab"],
  ["the first to the end", "a", "c", "bca"],
  ["the middle one up", "b", "a", "bac"],
  ["one on itself", "b", "b", "abc"],
])("moving categories: %s", (_, moved, target, order) => {
  const result = moveCategory(categories, moved, target);
  expect(result.map(({ id }) => id).join("")).toBe(order);
  if (moved === target) return;
  expect(Object.values(toCategorySettings(result)).map((entry) => entry.order)).toEqual([1, 2, 3]);
});
