/*
 * Checks mayUse for the camera, which embedded pages don't get, and for full screen, which they
 * do. Where the page is null, only the origin decides, and without an origin the stricter rule
 * applies.
 */
import { expect, test } from "vitest";
import { mayUse } from "./permissions";

const own = { getType: () => "window" as const };
const embedded = { getType: () => "webview" as const };

test.each([
  ["the client's own page, or a meeting in it", own, undefined, [true, true]],
  ["an embedded page", embedded, undefined, [false, true]],
  ["a frame in an embedded page", null, "https://example.com/", [false, true]],
  ["a meeting of which only the origin is known", null, "file:///", [true, true]],
  ["a worker", null, undefined, [false, true]],
])("%s: camera, full screen", (_who, page, origin, expected) => {
  expect([mayUse("media", page, origin), mayUse("fullscreen", page, origin)]).toEqual(expected);
});
