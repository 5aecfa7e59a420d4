import { expect, test } from "vitest";
import { joinsPrevious, needsDivider } from "./flow";

const minute = 60_000;
const nine = new Date(2026, 2, 11, 9).getTime();
const first = { date: nine, senderId: 7, type: "normal", deleted: false } as const;
const later = (minutes: number) => ({ ...first, date: nine + minutes * minute });

test.each([
  ["two minutes later", later(2), first, true],
  ["five minutes later", later(5), first, true],
  ["six minutes later", later(6), first, false],
  ["another sender", { ...later(1), senderId: 8 }, first, false],
  ["an announcement", { ...later(1), type: "bulletin" } as const, first, false],
  ["the previous message was recalled", later(1), { ...first, deleted: true }, false],
  ["the first message", first, undefined, false],
])("whether a message is grouped with the previous one: %s", (_, message, previous, joins) =>
  expect(joinsPrevious(message, previous, 5)).toBe(joins),
);

test.each([
  ["the first message", nine, undefined, true],
  ["on the same day", nine + 60 * minute, nine, false],
  [
    "just after midnight",
    new Date(2026, 2, 12).getTime(),
    new Date(2026, 2, 11, 23, 59).getTime(),
    true,
  ],
])("whether a date is shown before a message: %s", (_, date, previous, stands) =>
  expect(needsDivider({ date }, previous === undefined ? null : { date: previous })).toBe(stands),
);
