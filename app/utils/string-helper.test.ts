import { describe, expect, test } from "vitest";
import plain from "./plain";
import {
  caculateScore,
  checkEmailFormat,
  checkMobileFormat,
  checkPhoneFormat,
  convertBytes,
  convertTimes,
  extractPortFromUrl,
  formatBytes,
  formatString,
  getAppearanceLength,
  getAsciiWidth,
  isValidIP,
  limitStringLength,
  restoreMessageContainAt,
} from "./string-helper";

test.each<[string, unknown[], string]>([
  ["{0} and {0}", ["a"], "a and a"],
  ["{0}-{1}", ["x"], "x-{1}"],
  ["{0}", [null], "{0}"],
  ["{0} of {1}", [0, false], "0 of false"],
  ["{0}/{1}", [["a", "b"]], "a/b"],
  ["Hi {name}", [{ name: "A$&B" }], "Hi A$&B"],
  ["Hi {name}, {other}", [{ name: null, other: undefined }], "Hi null, {other}"],
  ["{0} {1}", ["{1}", "z"], "z z"],
])("formatString(%j, …%j)", (text, values, expected) => {
  expect(formatString(text, ...values)).toBe(expected);
});

test.each([
  [formatBytes(1023), "1023.00B"],
  [formatBytes(1024), "1.00KB"],
  [formatBytes("1536"), "1.50KB"],
  [formatBytes("abc"), "?KB"],
  [formatBytes(1048576, 0), "1MB"],
  [formatBytes(1048576, 1, "KB"), "1024.0KB"],
])("formatBytes gives %s", (text, expected) => expect(text).toBe(expected));

test.each([
  ["10KB", convertBytes, 10240],
  ["1mb", convertBytes, 1048576],
  ["MB", convertBytes, 0],
  ["30MIN", convertTimes, 1800000],
  ["100MS", convertTimes, 100],
  ["2h", convertTimes, 7200000],
  ["5M", convertTimes, 0],
  ["1.5H", convertTimes, 0],
  [" 1H", convertTimes, 0],
  [null, convertTimes, 0],
  [1048576, convertBytes, 0],
])("%j with its unit", (text, convert, expected) => expect(convert(text)).toBe(expected));

test.each([
  ["W", getAsciiWidth, 43],
  ["ab", getAsciiWidth, 66],
  ["a b", getAsciiWidth, 0],
  ["a中文b", getAppearanceLength, 6],
])("width of %j", (text, measure, expected) => expect(measure(text)).toBe(expected));

test("each printable ASCII character has a width", () => {
  const characters = Array.from({ length: 94 }, (_, index) => String.fromCharCode(33 + index));
  expect(characters.filter((character) => getAsciiWidth(character) === 0)).toEqual([]);
});

describe("formats of user input", () => {
  test.each<[string, (text: string) => boolean, boolean]>([
    ["13800138000", checkMobileFormat, true],
    ["138001380001", checkMobileFormat, false],
    ["0532-1234567", checkPhoneFormat, true],
    ["0532--1234567", checkPhoneFormat, false],
    ["li@mail.site", checkEmailFormat, true],
    ["li.na+1@mail.site", checkEmailFormat, true],
    ["li@mail", checkEmailFormat, false],
    ["server 10.0.0.1 up", isValidIP, true],
    ["010.000.00.1", isValidIP, true],
    ["256.1.1.1", isValidIP, false],
  ])("%j", (text, check, expected) => expect(check(text)).toBe(expected));
});

test.each([
  ["abcd", 3, "abc…"],
  ["abc", 3, "abc"],
  ["ab😀", 3, "ab…"],
  ["a😀b", 3, "a😀…"],
])("%j cut to %i", (text, length, expected) => {
  expect(limitStringLength(text, length, "…")).toBe(expected);
});

test.each([
  ["[@Li](@#12) hi, [@#a.b](@#3)", "@Li hi, @#a.b"],
  ["[@Li](@#x) [Li](@#12)", "[@Li](@#x) [Li](@#12)"],
  ["[@all] [@Tom Becker [Ext]](@#2)", "[@all] @Tom Becker [Ext]"],
])("restoreMessageContainAt(%j)", (text, expected) => {
  expect(restoreMessageContainAt(text)).toBe(expected);
});

test.each([
  ["abc", "abc", 100],
  ["ab", "abc", 75],
  ["bc", "abc", 50],
  ["", "abc", 0],
  ["B", "abc", 0],
])("score of %j in %j", (search, text, expected) => {
  expect(caculateScore(search, text)).toBe(expected);
});

test.each([
  ["https://10.0.0.5:11443/x", "11443"],
  ["https://10.0.0.5/x:8080", ""],
  ["10.0.0.5:80", ""],
])("port of %j", (url, expected) => expect(extractPortFromUrl(url)).toBe(expected));

test("a plain copy contains no functions or hidden fields", () => {
  const record = { a: 1, $b: 2, f: () => 1, c: { d: null }, e: [{ toPlain: () => "own" }] };
  expect(plain(record)).toEqual({ a: 1, c: { d: null }, e: ["own"] });
});
