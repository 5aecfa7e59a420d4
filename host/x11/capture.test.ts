import { expect, test } from "vitest";
import { findChangedRows } from "./capture";

/** One pixel per letter. */
const picture = (...rows: string[]) => ({
  width: rows[0]?.length ?? 0,
  height: rows.length,
  pixels: Buffer.from([...rows.join("")].flatMap((letter) => [letter.charCodeAt(0), 0, 0, 0])),
});
const before = picture("aa", "bb", "cc", "dd");

test.each([
  ["nothing before", null, before, { top: 0, rows: 4 }],
  ["the same", before, picture("aa", "bb", "cc", "dd"), { top: 4, rows: 0 }],
  ["rows in the middle", before, picture("aa", "bx", "xc", "dd"), { top: 1, rows: 2 }],
  ["the last row", before, picture("aa", "bb", "cc", "dx"), { top: 3, rows: 1 }],
  ["another size", before, picture("aab", "bcc"), { top: 0, rows: 2 }],
])("only the changed parts of a shared screen are transferred: %s", (_, last, next, change) => {
  expect(findChangedRows(last, next)).toEqual(change);
});
