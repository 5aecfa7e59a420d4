import { expect, test } from "vitest";
import { chooseCookies, expectCopy, findPrefix } from "./session-cookies";

const own = findPrefix("persist:own");
const other = findPrefix("persist:other");

test.each([
  ["the session's login", `login=1; ${own}login=1`, "login=1"],
  ["the login of another session", `login=2; ${own}login=1; ${other}login=2`, "login=1"],
  ["a login that only another session has", `a=1; login=2; ${other}login=2`, "a=1"],
  ["a cookie that a script has changed", `lang=en; ${own}lang=zh; ${other}lang=ja`, "lang=en"],
])("a request is sent with %s", (_, header, expected) => {
  expect(chooseCookies(header, own)).toBe(expected);
});

test("a login that has no copy yet is only sent by the session that has received it", () => {
  expectCopy(`${other}login=3`);
  const header = `login=3; ${own}login=1; ${other}login=2`;
  expect(chooseCookies(header, own)).toBe("login=1");
  expect(chooseCookies(header, other)).toBe("login=3");
});

test("a request of no known session is sent with the latest cookies", () => {
  expect(chooseCookies(`login=2; ${own}login=1; ${other}login=2`, null)).toBe("login=2");
});
