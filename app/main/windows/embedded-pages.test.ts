/*
 * Checks which addresses may be embedded, which preferences an embedded page ends up with, which
 * frames are listed for a window request, and how many requests reach the surrounding page.
 */
import { EventEmitter } from "node:events";
import type { WebContents, WebPreferences } from "electron";
import { expect, test, vi } from "vitest";

vi.mock("electron", () => ({ app: { getAppPath: () => "/opt/tavrix/app" } }));

const { bindEmbeddedPages, listFrames, prepareEmbeddedPage } = await import("./embedded-pages");

// The scheme decides after parsing, so capitals don't matter, while "https:" alone is no valid
// address. The file is refused because its attributes lack nodeintegration.
test.each([
  ["https://example.com/a?b#c", true],
  ["HTTP://127.0.0.1:8080", true],
  ["file:///etc/hostname", false],
  ["javascript:alert(1)", false],
  ["https:", false],
  [undefined, false],
])("whether %s can be embedded: %s", (src, expected) => {
  expect(prepareEmbeddedPage({}, src === undefined ? {} : { src })).toBe(expected);
});

test("an embedded page gets its bridge but never access to the system, whatever the request says", () => {
  // The function changes this object in place: it overwrites the risky settings but leaves the
  // partition alone.
  const preferences: WebPreferences = {
    nodeIntegration: true,
    contextIsolation: false,
    preload: "/tmp/other.js",
    partition: "chat-file",
  };
  prepareEmbeddedPage(preferences, { src: "https://example.com/", nodeintegration: "true" });
  expect(preferences).toMatchObject({
    nodeIntegration: false,
    contextIsolation: true,
    sandbox: true,
    preload: "/opt/tavrix/app/assets/webapp-bridge.js",
    partition: "chat-file",
  });
});

test.each([
  ["https://a.com/b", "null", ["https://a.com/b"]],
  ["about:srcdoc", "https://a.com", ["https://a.com"]],
  ["", "null", ["null"]],
  ["about:blank", "file://", []],
  ["chrome-extension://pdf/index.html", "chrome-extension://pdf", []],
])("the frame %s of the origin %s is listed as %j", (url, origin, listed) => {
  expect(listFrames({ mainFrame: { framesInSubtree: [{ url, origin }] } })).toEqual(listed);
});

test("a page that requests windows without end doesn't flood the page around it", () => {
  const contents = new EventEmitter();
  const sendToRenderer = vi.fn();
  bindEmbeddedPages(contents as WebContents, { sendToRenderer });
  const setWindowOpenHandler = vi.fn();
  const mainFrame = { framesInSubtree: [] };
  contents.emit("did-attach-webview", {}, { setWindowOpenHandler, mainFrame, on: vi.fn() });
  const [[open]] = setWindowOpenHandler.mock.calls as [[(details: object) => unknown]];
  // The loop is synchronous, so the timer that resets the count can't fire in between: 200 of 1000
  // requests get through.
  for (let count = 0; count < 1000; count++) open({ url: "krt:any", referrer: {} });
  expect(sendToRenderer).toHaveBeenCalledTimes(200);
});
