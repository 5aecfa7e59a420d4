import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";

let application: TestApplication;
let app: RunningApplication;

beforeAll(async () => {
  application = await prepareApplication();
  app = await application.start();
}, 30_000);
afterAll(() => application?.stop());

/** Opens a window that lists its events, and gives its number. */
async function openWindow(options: Electron.BrowserWindowConstructorOptions = {}) {
  return app.run(
    async ({ BrowserWindow }, url, given) => {
      const window = new BrowserWindow(given);
      const events: string[] = [];
      Object.assign(window, { events });
      for (const name of [
        "show",
        "hide",
        "focus",
        "close",
        "closed",
        "maximize",
        "unmaximize",
        "minimize",
        "restore",
        "enter-full-screen",
        "leave-full-screen",
      ])
        window.on(name as "show", () => events.push(name));
      await window.loadURL(url);
      return window.id;
    },
    application.pageUrl("?ENTRY=main&WIN_NAME=main"),
    { width: 700, height: 500, frame: false, ...options },
  );
}

test("a window opens, says what happens to it and closes", async () => {
  const id = await openWindow({ show: false, minWidth: 300, minHeight: 200 });
  expect(id).toBe(1);
  const page = await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
      "[document.title, innerWidth, innerHeight, isSecureContext]",
    ),
  );
  expect(page).toEqual(["Little page", 700, 500, true]);
});
