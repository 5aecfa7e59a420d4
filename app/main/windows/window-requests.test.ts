import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { answerWindowRequest } from "./window-requests";

const folder = "/opt/聊天 #1/app";
const inside = (path: string): string => pathToFileURL(`${folder}/`).href + path;
const gallery = "index.html?ENTRY=gallery&WIN_NAME=gallery__id__1";

test.each([
  ["window", "new-window", inside(gallery), "openChild"],
  ["window", "new-window", inside("index.html"), "deny"],
  ["window", "new-window", inside(`../${gallery}`), "deny"],
  ["window", "new-window", inside(`%2e%2e/secrets/${gallery}`), "deny"],
  ["window", "new-window", `file:///opt/聊天 %231/app-of-others/${gallery}`, "deny"],
  ["window", "new-window", `https://example.com/${gallery}`, "deny"],
  ["window", "foreground-tab", "https://example.com/", "tellMainPage"],
  ["window", "background-tab", "https://example.com/", "deny"],
  ["embedded", "foreground-tab", "https://example.com/", "openInBrowser"],
  ["embedded", "new-window", inside(gallery), "deny"],
  ["embedded", "new-window", "steam://run/1", "deny"],
] as const)("the page %s opens a %s at %s", (asker, disposition, url, answer) => {
  expect(answerWindowRequest(asker, { disposition, url }, folder)).toBe(answer);
});
