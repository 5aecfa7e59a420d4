import { expect, test } from "vitest";
import fuid, { timeSequence } from "./fuid";
import { createLocalID, isLocalID } from "./local-id";
import { compareVersions, formatVersion, simplifyVersion } from "./version";

test.each([
  ["9", "9.0.0", "9.0"],
  ["9.0.1", "9.0.1", "9.0.1"],
  ["6.0.beta", "6.0.0-beta", "6.0.beta"],
  ["3.0.0-beta.4", "3.0.0-beta.4", "3.0.beta4"],
  ["4.0.beta2", "4.0.0-beta.2", "4.0.beta2"],
  ["7.1.2.3", "7.1.2-build.3", "7.1.2.build3"],
  ["latest", "latest", "latest"],
])("%s has the version %s, displayed as %s", (text, full, short) => {
  expect(formatVersion(text)).toBe(full);
  expect(simplifyVersion(text)).toBe(short);
});

test.each([
  ["6.0.beta", "6.0", -1],
  ["5.0", "5.0.0", 0],
  ["10.0", "9.9.9", 1],
  ["3.0.0-beta.4", "3.0.0-beta.10", -1],
  ["9.0 (build 3)", "8.0", 1],
  ["9.0.0.08", "9.0.0.7", 1],
  ["unknown", "0.1", -1],
])("%s compared with %s", (a, b, expected) => expect(compareVersions(a, b)).toBe(expected));

test("ids created at the same time are different, and order numbers increase", () => {
  const ids = Array.from({ length: 5000 }, fuid);
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids.every((id) => /^[0-9a-z]+$/.test(id))).toBe(true);

  const numbers = Array.from({ length: 3000 }, timeSequence);
  expect(numbers.every((number, index) => index === 0 || number > Number(numbers[index - 1]))).toBe(
    true,
  );
});

test("local ids can be distinguished from server ids", () => {
  expect(createLocalID()).toBeLessThan(createLocalID());
  expect(isLocalID(createLocalID())).toBe(true);
  expect(isLocalID(4503599627370494)).toBe(false);
  expect(isLocalID(4503599627370495)).toBe(true);
});
