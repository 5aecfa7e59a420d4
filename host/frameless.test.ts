/** Moves and resizes frameless windows with a real pointer. */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";

describe.each([
  ["with a window manager", true],
  ["without a window manager", false],
])("%s", (_, windowManager) => {
  let application: TestApplication;
  let running: RunningApplication;

  beforeAll(async () => {
    application = await prepareApplication({ windowManager });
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
          </div>\``);
    }, application.pageUrl());
    await waitUntil("the window", () =>
      running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isVisible()),
    );
  });
  afterAll(() => application.stop());

  const bounds = () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.getBounds());
  const point = (...steps: string[]) =>
    execFileSync("xdotool", steps, { env: { ...process.env, DISPLAY: application.display } });
  const pause = ["sleep", "0.3"];
  const drag = (from: [number, number], to: [number, number]) => {
    const move = ([x, y]: [number, number]) => ["mousemove", String(x), String(y), ...pause];
    // The first movement updates the drag region. The window manager takes over after a few pixels.
    point(...move([from[0] - 10, from[1]]), ...move(from), "mousedown", "1", ...pause);
    point(...move([from[0] + 5, from[1]]), ...move(to), "mouseup", "1", ...pause);
  };

  test("the title bar moves the window, and a button in it can be clicked", async () => {
    drag([400, 120], [450, 180]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 600, height: 400 });
    point("mousemove", "170", "180", ...pause, "click", "1");
    await waitUntil("the click", () =>
      running.run(({ BrowserWindow }) =>
        BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
          "document.querySelector('button').textContent === 'Clicked'",
        ),
      ),
    );
  });

  test("the edges resize the window, down to its minimum size", async () => {
    drag([749, 300], [849, 300]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 700, height: 400 });
    drag([849, 559], [300, 600]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 500, height: 441 });
  });
});
