import { expect, test } from "vitest";
import { letOwnPagesRead } from "./cross-origin";

test("only the application's own pages may read answers of other servers", () => {
  const responseHeaders = { "access-control-allow-origin": ["https://a.test"], Date: ["today"] };
  const answer = { method: "GET", responseHeaders };
  expect(letOwnPagesRead({ ...answer, frame: { origin: "https://b.test" } })).toEqual({});
  expect(letOwnPagesRead({ ...answer, frame: null })).toEqual({});
  expect(letOwnPagesRead({ ...answer, frame: { origin: "file://" } }).responseHeaders).toEqual({
    Date: ["today"],
    "Access-Control-Allow-Origin": "*",
    "Access-Control-Expose-Headers": "*",
  });
});

test("a server that refuses the preceding question doesn't stop the request", () => {
  const { statusLine } = letOwnPagesRead({ frame: { origin: "file://" }, method: "OPTIONS" });
  expect(statusLine).toContain("204");
});
