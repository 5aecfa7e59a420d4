import { expect, test } from "vitest";
import { getThumbnailSize } from "./image";
import { generateRequestURL } from "./url-helper";

test.each([
  ["PATH_INFO", { id: 3 }, "http://a/user-view-3.html"],
  ["PATH_INFO", {}, "http://a/user-view.html"],
  ["PATH_INFO", { name: "x &" }, "http://a/user-view-x%20%26.html"],
  ["GET", { id: 3, name: "x &" }, "http://a/index.php?m=user&f=view&id=3&name=x%20%26"],
])("the back-end address %s with %j", (requestType, params, expected) => {
  expect(generateRequestURL("http://a/", "user", "view", params, { requestType })).toBe(expected);
});

test.each([
  [
    { width: 4000, height: 3000 },
    { width: 400, height: 200 },
    { width: 266, height: 200 },
  ],
  [{ width: 4000, height: 3000 }, { width: 400 }, { width: 400, height: 300 }],
  [
    { width: 100, height: 50 },
    { width: 400, height: 200 },
    { width: 100, height: 50 },
  ],
])("a picture of %j in a box of %j", (size, box, expected) => {
  expect(getThumbnailSize(size, box)).toEqual(expected);
});
