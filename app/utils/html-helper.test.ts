import { expect, test } from "vitest";
import {
  classes,
  escapeAttribute,
  escapeHTML,
  getSearchParam,
  isLocalUrl,
  isWebUrl,
  linkify,
  parseSearchParams,
  rem,
  stringifySearchParams,
  strip,
} from "./html-helper";

test("class names are joined from texts, lists and objects", () => {
  expect(classes("a", ["b", ["c"]], { d: true, e: false, f: () => true }, "", 5)).toBe("a b c d f");
  expect(rem(30)).toBe("1.5rem");
});

test("the parameters of an address", () => {
  expect(getSearchParam("x", "?")).toBe("");
  expect(getSearchParam(null, "?a=1&a=2")).toEqual({ a: "2" });
  expect(getSearchParam("a", "?a=1%2B+2&a=2")).toBe("1+ 2");
  expect(parseSearchParams({ n: "12", t: "abc", o: '{"k":1}' })).toEqual({
    n: 12,
    t: "abc",
    o: { k: 1 },
  });
  expect(stringifySearchParams({ b: "x y", a: 1 })).toBe("b=x+y&a=1");
});

test("texts and HTML", () => {
  expect(strip("a<b\nc>d")).toBe("ad");
  expect(escapeHTML('a<b>\n"&c"')).toBe('a&lt;b&gt;<br>"&amp;c"');
  expect(escapeAttribute(`"><i>'`)).toBe("&quot;&gt;&lt;i&gt;&#39;");
});

test.each([
  ["https://10.0.0.5/a?", false, false],
  ["HTTP://10.0.0.5/A", true, false],
  ["https://a.b/x y", false, false],
  ["file:///tmp/a.txt", false, true],
  [5, false, false],
])("%j is a web address: %s, or a local one: %s", (value, isWeb, isLocal) => {
  expect([isWebUrl(value), isLocalUrl(value)]).toEqual([isWeb, isLocal]);
});

test.each([
  ["see www.site, now", "www.site", "http://www.site", ", now"],
  ["HTTPS://10.0.0.5/x", "HTTPS://10.0.0.5/x", "HTTPS://10.0.0.5/x", ""],
  ["(https://a.b/c(d)e).", "https://a.b/c(d)e", "https://a.b/c(d)e", ")."],
  ["&lt;http://a.b/?c=1&amp;d=2&gt;", "http://a.b/?c=1&amp;d=2", "http://a.b/?c=1&amp;d=2", "&gt;"],
  ["http://a.b/c&nbsp;d", "http://a.b/c", "http://a.b/c", "&nbsp;d"],
  ["curl 'https://a.b/c'", "https://a.b/c", "https://a.b/c", "'"],
  ["(https://a.b/c_(d))", "https://a.b/c_(d)", "https://a.b/c_(d)", ")"],
  ["打开http://10.0.0.5:80查看", "http://10.0.0.5:80", "http://10.0.0.5:80", "查看"],
  ["https://a.b/文档/12这个", "https://a.b/文档/12", "https://a.b/文档/12", "这个"],
])("the link in %j", (text, address, target, rest) => {
  expect(linkify(text)).toContain(`<a href="${target}">${address}</a>${rest}`);
});

test("a long row of signs behind an address doesn't block the window", () => {
  const signs = "!".repeat(500_000);
  expect(linkify(`http://a.b${signs}`)).toBe(`<a href="http://a.b">http://a.b</a>${signs}`);
});
