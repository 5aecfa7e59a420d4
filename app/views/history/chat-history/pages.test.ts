import { expect, test } from "vitest";
import { findPage } from "./pages";

const pager = { recPerPage: 20, recTotal: 190, pageTotal: 10 };
const at = (pageID: number, range: readonly [number, number]) => ({ ...pager, pageID, range });
const shown = {
  pager: at(5, [100, 120]),
  prevPager: at(4, [0, 99]),
  nextPager: at(6, [121, Number.MAX_SAFE_INTEGER]),
};

test.each([
  ["before the shown one", 4, { pager: shown.prevPager, reverse: true }],
  ["after the shown one", 6, { pager: shown.nextPager, reverse: false }],
  [
    "with the oldest messages",
    1,
    { pager: { pageID: 1, range: [0, Number.MAX_SAFE_INTEGER] }, reverse: false },
  ],
  ["with the newest messages", 99, { reverse: true }],
])("a page %s", (_, wanted, expected) => {
  expect(findPage("a", shown, wanted)).toMatchObject({ cgid: "a", ...expected });
});

test.each([5, 3, 7])("page %i can't be reached in one step", (wanted) => {
  expect(findPage("a", shown, wanted)).toBeUndefined();
});
