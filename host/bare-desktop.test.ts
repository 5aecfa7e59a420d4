/*
 * Takes one window through its life in an application prepared without a window manager. Functions
 * given to `app.run` receive the application's `BrowserWindow`, and `read` puts the host's view of
 * the window next to the page's own. The steps build on each other and share the application that
 * was started before the test.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";

let application: TestApplication;
let app: RunningApplication;
beforeAll(async () => {
  application = await prepareApplication({ windowManager: false });
  app = await application.start();
});
// The application is undefined if its preparation failed.
afterAll(() => application?.stop());

test("without a window manager, a window can be opened, focused, hidden and closed", async () => {
  await app.run(async ({ BrowserWindow }, url) => {
    const window = new BrowserWindow({ width: 600, height: 400, frame: false });
    await window.loadURL(url);
    window.minimize();
    window.maximize();
  }, application.pageUrl("?WIN_NAME=main-1"));
  const read = () =>
    app.run(async ({ BrowserWindow }) => {
      const [window] = BrowserWindow.getAllWindows();
      const page = await window?.webContents.executeJavaScript(
        "[innerWidth, innerHeight, document.hasFocus()]",
      );
      return [window?.getBounds(), window?.isFocused(), ...page];
    });
  // No position was requested, so the window is centered, with its middle at 700, 450.
  const bounds = { x: 400, y: 250, width: 600, height: 400 };
  const focused = [bounds, true, 600, 400, true];
  // Polled because bounds and focus are reported some time after the calls return.
  await expect.poll(read).toEqual(focused);

  await app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.hide());
  await waitUntil("the window to hide", async () => !(await read())[1]);
  await app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.show());
  await expect.poll(read).toEqual(focused);
  await app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.close());
  expect(await app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().length)).toBe(0);
  expect(app.log()).toBe("");
});
