/*
 * Runs `parseAccelerator` on a table of accelerators and compares the keysym and sorted modifiers,
 * or null where a key or modifier is absent or unknown.
 */
import { expect, test } from "vitest";
import { parseAccelerator } from "./accelerator";

test.each([
  ["CommandOrControl+Shift+A", { symbol: 0x61, modifiers: ["control", "shift"] }],
  ["Alt+Super+F12", { symbol: 0xffc9, modifiers: ["alt", "super"] }],
  ["Ctrl+Plus", { symbol: 0x2b, modifiers: ["control"] }],
  ["num7", { symbol: 0xffb7, modifiers: [] }],
  ["Ctrl+", null],
  ["Hyper+A", null],
  ["Ctrl+Shift", null],
])("%s", (accelerator, combination) => {
  expect(parseAccelerator(accelerator)).toEqual(combination);
});
