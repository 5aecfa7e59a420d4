import { expect, test } from "vitest";
import { findChildObject } from "./child-object";
import { getDevelopmentServer, readPageEnvironment } from "./environment";

const fileName = "a&b#c,d%20.mm";

test.each([
  ["no query", "", { ENTRY: "main" }],
  ["an empty type", "?ENTRY=", { ENTRY: "main" }],
  ["a type with a path to another folder", "?ENTRY=../../users/mia/medias/7", { ENTRY: "main" }],
  ["a parameter that is given twice", "?ENTRY=gallery&ENTRY=webview", { ENTRY: "webview" }],
  [
    "a window name with special characters",
    `?ENTRY=mindmap&WIN_NAME=${encodeURIComponent(`mindmap__id__${fileName}`)}`,
    { ENTRY: "mindmap", WIN_NAME: `mindmap__id__${fileName}` },
  ],
])("reads the environment of the page from its query: %s", (_, query, environment) => {
  expect(readPageEnvironment(query, {}, "file://")).toEqual(environment);
});

const crafted = "?HOT=https://elsewhere.example&HOT_SERVER=https://elsewhere.example&HTTPS=1";

test.each([
  ["the query alone can't choose a server", crafted, {}, null],
  ["chosen by the program's environment", crafted, { HOT: "1" }, "http://localhost:3000"],
  [
    "chosen by the program's environment, with HTTPS",
    crafted,
    { HOT: "1", HTTPS: "1" },
    "https://localhost:3000",
  ],
  [
    "an address in the program's environment",
    "?HOT=1",
    { HOT: "http://10.0.0.2:80" },
    "http://10.0.0.2:80",
  ],
  ["the page's own server", crafted, { HOT: "1", HOT_SERVER: "_SELF" }, "http://here"],
])("loads the scripts from the development server: %s", (_, query, program, server) => {
  expect(getDevelopmentServer(readPageEnvironment(query, program, "http://here"))).toBe(server);
});

test.each([
  ["main", "main-1", null],
  ["gallery", "", null],
  ["chathistory", "chathistory", ["chathistoryAPI", "chathistoryAPI"]],
  ["gallery", "gallery__id__7", ["galleryAPI", "galleryAPI_7"]],
  ["webview", "webview__id__a__id__b", ["webviewAPI", "webviewAPI_a__id__b"]],
  ["mindmap", `mindmap__id__${fileName}`, ["mindmapAPI", `mindmapAPI_${fileName}`]],
])("a %s window named %s finds its opener's object", (type, windowName, names) => {
  const object = findChildObject(type, windowName);
  expect(object && [object.name, object.openerName]).toEqual(names);
});
