/*
 * Checks the parsing, comparing and formatting of times against a fixed clock. Many expected
 * values depend on the current time, so each test runs with fake timers set to `now`, and the real
 * ones return afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  calculateTimestamp,
  createDate,
  formatDate,
  formatDateSpan,
  formatTime,
  getTimeBeforeDesc,
  isDBY,
  isSameWeek,
  isTomorrow,
  isYesterday,
} from "./date-helper";

/**
 * Months count from 0, so this is 5 March 2024 in local time.
 */
const now = new Date(2024, 2, 5, 7, 8, 9, 123);

beforeEach(() => {
  vi.useFakeTimers({ now });
});
afterEach(() => {
  vi.useRealTimers();
});

// Numbers and texts of digits below 10,000,000,000 are taken as seconds, so " 42 " gives 42,000.
// Zero and an empty text mean the current time.
test.each([
  [1600000000, 1600000000000],
  ["1600000000", 1600000000000],
  [1600000000000, 1600000000000],
  [" 42 ", 42000],
  ["2020-09-13T12:26:40Z", 1600000000000],
  [0, now.getTime()],
  ["", now.getTime()],
])("%j is converted to the time %i", (value, time) =>
  expect(createDate(value).getTime()).toBe(time),
);

// Only the first group of each letter is replaced, which leaves the second "MM" as it is.
test.each([
  ["yyyy-MM-dd hh:mm:ss.SSS", "2024-03-05 07:08:09.123"],
  ["yy/M/d h:m", "24/3/5 7:8"],
  ["YYYY", "2024"],
  ["MM/MM", "03/MM"],
  ["yyyy年M月d日", "2024年3月5日"],
])("%s", (pattern, text) => expect(formatDate(now, pattern)).toBe(text));

test("milliseconds keep their zeros, and an invalid date returns an empty text", () => {
  expect(formatDate(new Date(2024, 0, 1, 0, 0, 0, 7), "s.SSS")).toBe("0.007");
  expect(formatDate("no date")).toBe("");
});

// The start shows its year only if that differs from the current one, here 2024. The end leaves
// out what it shares with the start.
test.each([
  [new Date(2024, 2, 3), new Date(2024, 2, 3, 9), "3-3"],
  [new Date(2024, 2, 3), new Date(2024, 2, 9), "3-3 ~ 9"],
  [new Date(2024, 2, 3), new Date(2024, 3, 9), "3-3 ~ 4-9"],
  [new Date(2023, 11, 30), new Date(2024, 0, 2), "2023-12-30 ~ 2024-1-2"],
])("the time from %s to %s", (from, to, text) => expect(formatDateSpan(from, to)).toBe(text));

test("consecutive days and weeks", () => {
  expect(isYesterday(new Date(2024, 2, 4, 23))).toBe(true);
  expect(isTomorrow(new Date(2024, 2, 6))).toBe(true);
  expect(isDBY(new Date(2024, 2, 3))).toBe(true);
  // 2 March 2024 is a Saturday and 3 March a Sunday, where a new week begins. The times are in
  // UTC, like the week count.
  expect(isSameWeek("2024-03-02T12:00:00Z", "2024-03-03T12:00:00Z")).toBe(false);
  expect(isSameWeek("2024-03-03T12:00:00Z", "2024-03-09T12:00:00Z")).toBe(true);
});

test("times in the past and future", () => {
  expect(calculateTimestamp(1, "quarter", false, 10 ** 12)).toBe(10 ** 12 - 7776000000);
  expect(calculateTimestamp(5, "minute", true, 0)).toBe(300000);
  // "second" isn't among the known units, so nothing is added to the current time.
  expect(calculateTimestamp(2, "second")).toBe(now.getTime());
  expect(getTimeBeforeDesc("oneWeek")).toBe(now.getTime() - 604800000);
  expect(getTimeBeforeDesc("all")).toBe(0);
});

// Hours aren't turned into days: 90,061 seconds are 25 hours, 1 minute and 1 second. Below one
// second two decimals are written, so 999 ms round up to 1.00.
test.each([
  [3600000, "1小时0分0秒"],
  [90061000, "25小时1分1秒"],
  [60000, "1分0秒"],
  [999, "1.00秒"],
  [250, "0.25秒"],
])("a duration of %i ms", (duration, text) => expect(formatTime(duration)).toBe(text));
