import { expect, test } from "vitest";
import { buildWindowUrl, getMainPageUrl, isPageFile, readWindowQuery } from "./window-url";

const folder = "/opt/聊天 #1/app";

test("the address of the page works with spaces, special characters and Chinese names in the path", () => {
  const url = buildWindowUrl(getMainPageUrl({ HOT: "http://localhost:1/?a&b" }), {}, folder, {});
  const address = new URL(url.replace("{type}", "main").replace("{name}", "main-1"));
  expect(isPageFile(address.href, folder)).toBe(true);
  expect(readWindowQuery(address.href)).toEqual({ name: "main-1", type: "main" });
  expect(address.searchParams.get("HOT")).toBe("http://localhost:1/?a&b");
});

test.each([
  ["index.html", {}, {}, "file:///app/index.html"],
  [
    "index.html?a=1",
    { params: { b: "x y" }, hash: "chats" },
    {},
    "file:///app/index.html?a=1&b=x+y#chats",
  ],
  [
    "https://example.com/",
    { params: "c" },
    { REACT_PERF: "1", BROWSER_URL_PARAMS: "d=2" },
    "https://example.com/?react_perf&d=2&c",
  ],
])("%s with %o", (url, options, environment, address) => {
  expect(buildWindowUrl(url, options, "/app", environment)).toBe(address);
});
