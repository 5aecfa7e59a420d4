import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { planWindow } from "@/core/im/chat-messages-list-store";
import { findNeighbours } from "./paging";

const MAX = Number.MAX_SAFE_INTEGER;

test.each([
  ["in the middle", 2, [30, 39], true, [0, 29], [40, MAX]],
  ["the oldest page", 1, [1, 9], true, null, [10, MAX]],
  ["the newest page", 3, [50, 59], true, [0, 49], null],
  ["nothing older", 2, undefined, true, null, [41, MAX]],
  ["nothing newer", 2, undefined, false, [0, 19], null],
] as const)("the previous and next page: %s", (_, pageID, range, reverse, older, newer) => {
  const pager = { recPerPage: 10, recTotal: 30, pageTotal: 3, pageID, range: [20, 40] } as const;
  const { prevPager, nextPager } = findNeighbours(pager, range, reverse);
  expect([prevPager?.range ?? null, nextPager?.range ?? null]).toEqual([older, newer]);
  expect([prevPager?.pageID ?? pageID - 1, nextPager?.pageID ?? pageID + 1]).toEqual([
    pageID - 1,
    pageID + 1,
  ]);
});

test.each([
  ["older messages", 50, { length: 3 }, [50, 49, 48]],
  ["back to the first message", 2, { length: 5 }, [2, 1]],
  ["not beyond the newest message", 61, { length: 3 }, [60, 59]],
  ["newer messages", 58, { length: 5, reverse: false }, [58, 59, 60]],
  ["with the notifications between the messages", 41, { length: 4 }, [41, 40.000_05, 40, 39]],
])("a single request: %s", (_, from, options, expected) => {
  expect(planWindow(from, options, { last: 60, between: [12.5, 40.000_05, 70.1] })).toEqual(
    expected,
  );
});
