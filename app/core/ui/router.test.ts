import { expect, test } from "vitest";
import {
  createRoutePath,
  getRoutePathArray,
  isRoutePathMatchWith,
  parseRoutePath,
  type RouteSegment,
} from "./router";

test.each<[RouteSegment[], string]>([
  [["chats"], "#/chats"],
  [["/chats"], "#/chats"],
  [["#chats"], "#/chats"],
  [["#/chats"], "#/chats"],
  [["chats", "recents", "1&2"], "#/chats/recents/1&2"],
  [["exts", 5, { name: "a b", x: 1 }], "#/exts/5?name=a%20b&x=1"],
  [["exts", "?raw=a b"], "#/exts?raw=a b"],
  [[], "#/"],
  [[null], "#/"],
])("the route of %j", (segments, route) => {
  expect(createRoutePath(...segments)).toBe(route);
});

test.each([
  ["#/", [""], "", {}],
  ["#/a/b?x=1&y=%20", ["a", "b", "?x=1&y=%20"], "a/b", { x: "1", y: " " }],
  ["#/a/b?x=1?y=2", ["a", "b", "?x=1"], "a/b", { x: "1" }],
  ["#/a/?x=1", ["a", "?x=1"], "a/", { x: "1" }],
])("the segments of %s", (route, list, path, params) => {
  expect(getRoutePathArray(route)).toEqual(list);
  expect(parseRoutePath(route)).toMatchObject({ route, path, params });
});

test.each([
  [["chats", "*", "g"], true],
  [["chats", "recents"], true],
  [["chats", "recents", "g", "*"], true],
  [["chats", "recents", "g", "more"], false],
  [["chats", "groups", "g"], false],
])("whether #/chats/recents/g matches %j", (pattern, expected) => {
  expect(isRoutePathMatchWith("#/chats/recents/g", ...pattern)).toBe(expected);
});
