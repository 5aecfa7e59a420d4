import { pathToFileURL } from "node:url";
import { expect, test, vi } from "vitest";
import type { Caller } from "@/constants/channels";
import { findRefusal } from "./caller";

vi.mock("electron", () => ({}));

const folder = "/opt/聊天 #1/app";
const own = `${pathToFileURL(`${folder}/index.html`)}?ENTRY=main`;
const cover = `${pathToFileURL(`${folder}/screenshot/index.html`)}?id=7`;
const other = `${pathToFileURL(`${folder}/media/index.html`)}`;
const pages: Caller[] = ["main", "child"];

test.each([
  ["a main window", "main", own, pages, null],
  ["a child window", "child", own, pages, null],
  ["the overlay", "overlay", cover, ["overlay"], null],
  ["the overlay on a channel for pages", "overlay", cover, pages, "not allowed"],
  ["an overlay that shows another page", "overlay", own, ["overlay"], "foreign page"],
  ["a page on the overlay's channel", "main", own, ["overlay"], "not allowed"],
  ["a window nobody knows", null, own, pages, "unknown window"],
  ["a web page in a known window", "main", "https://example.com/index.html", pages, "foreign page"],
  ["another local page", "main", other, pages, "foreign page"],
] satisfies [string, Caller | null, string, Caller[], string | null][])(
  "who may call: %s",
  (_, kind, url, callers, refusal) => {
    expect(findRefusal({ callers }, kind, { url, parent: null }, folder)).toBe(refusal);
  },
);

test("an inner frame can't send requests, but a page that is being closed can", () => {
  const frame = { url: own, parent: { url: own, parent: null } };
  expect(findRefusal({ callers: pages }, "main", frame, folder)).toBe("embedded frame");
  expect(findRefusal({ callers: pages }, "main", null, folder)).toBeNull();
});
