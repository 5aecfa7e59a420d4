/*
 * Checks the message lengths that files of different sizes are split into.
 */
import { expect, test } from "vitest";
import { readSlices } from "./file-rtc-slices";

// Zero bytes must still give one empty message, because the receiver starts saving only when data
// arrives.
test.each([
  [0, [0]],
  [163_840, [163_840]],
  [245_760, [163_840, 81_920]],
  [250_000, [163_840, 81_920, 4240]],
])("a file of %d bytes is split into these messages: %j", async (size, lengths) => {
  const found: number[] = [];
  for await (const { length } of readSlices(new Blob([new Uint8Array(size)]))) found.push(length);
  expect(found).toEqual(lengths);
});
