/** Moves and resizes frameless windows with a real pointer. */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";
import { openPointer, type Pointer } from "./testing/pointer";

describe.each([
  ["with a window manager", true],
  ["without a window manager", false],
])("%s", (_, windowManager) => {
  let application: TestApplication;
  let running: RunningApplication;
  let pointer: Pointer;

  beforeAll(async () => {
    application = await prepareApplication({ windowManager });
    pointer = await openPointer(application.display);
    running = await application.start();
    await running.run(async (electron, url) => {
      const window = new electron.BrowserWindow({
        frame: false,
        x: 100,
        y: 100,
        width: 600,
        height: 400,
        minWidth: 500,
      });
      await window.loadURL(url);
      await window.webContents.executeJavaScript(`
        document.body.innerHTML = \`
          <div style="position: fixed; inset: 0 0 auto; height: 40px; app-region: drag">
            <button style="app-region: no-drag; height: 40px" onclick="this.textContent = 'Clicked'">
              Button
            </button>
          </div>
          <div title="the rest of a layer" style="position: fixed; inset: 0 0 auto; height: 40px;
            app-region: drag; pointer-events: none"></div>\``);
    }, application.pageUrl());
    await waitUntil("the window", () =>
      running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isFocused()),
    );
  });
  afterAll(async () => {
    pointer?.close();
    await application?.stop();
  });

  const bounds = () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.getBounds());
  const drag = async (from: [number, number], to: [number, number]) => {
    await pointer.pointAt(from, "grip");
    // Window managers tell the application only when the button is released.
    const look = () => pointer.use("getwindowfocus", "getwindowgeometry");
    const before = look();
    pointer.use("mousedown", 1);
    await waitUntil("the window to follow", () => {
      pointer.use("mousemove", from[0] + 5, from[1], "mousemove", from[0] + 6, from[1]);
      return look() !== before;
    });
    pointer.use("mousemove", ...to, "mouseup", 1);
  };

  test("the title bar moves the window, and a button in it can be clicked", async () => {
    await drag([400, 120], [450, 180]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 600, height: 400 });
    await pointer.pointAt([170, 180], "page");
    pointer.use("click", 1);
    await waitUntil("the click", () =>
      running.run(({ BrowserWindow }) =>
        BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
          "document.querySelector('button').textContent === 'Clicked'",
        ),
      ),
    );
  });

  test("the edges resize the window, down to its minimum size", async () => {
    await drag([749, 300], [849, 300]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 700, height: 400 });
    await drag([849, 559], [300, 600]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 500, height: 441 });
  });
});
