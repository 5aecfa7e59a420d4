/** Moves and resizes frameless windows with a real pointer. */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";
import { openConnection, type XConnection } from "./x11/connection";

describe.each([
  ["with a window manager", true],
  ["without a window manager", false],
])("%s", (_, windowManager) => {
  let application: TestApplication;
  let running: RunningApplication;
  let desktop: XConnection;

  beforeAll(async () => {
    application = await prepareApplication({ windowManager });
    desktop = await openConnection(application.display);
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
      running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isFocused()),
    );
  });
  afterAll(async () => {
    desktop?.client.terminate();
    await application?.stop();
  });

  const bounds = () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.getBounds());
  const point = (...steps: (string | number)[]) =>
    execFileSync("xdotool", steps.map(String), {
      env: { ...process.env, DISPLAY: application.display },
    });

  const findWindow = async () => {
    const source = await running.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.getMediaSourceId(),
    );
    return Number(source?.split(":")[1]);
  };
  /** Moves the pointer and waits until a press there would reach the page, or the host. */
  const pointAt = async ([x, y]: [number, number], target: "page" | "host") => {
    const id = await findWindow();
    const { x: left = 0, y: top = 0 } = (await bounds()) ?? {};
    const findChild = async () => (await desktop.ask<{ child: number }>("QueryPointer", id)).child;
    point("mousemove", left + 250, top + 200);
    const page = await findChild();
    point("mousemove", x, y);
    const isThere = async () => ((await findChild()) === page) === (target === "page");
    await waitUntil(`the ${target}`, isThere);
  };
  const drag = async (from: [number, number], to: [number, number]) => {
    await pointAt(from, "host");
    const id = await findWindow();
    // Window managers only report the new bounds when the button is released.
    const look = async () =>
      JSON.stringify([
        await desktop.ask("TranslateCoordinates", id, desktop.root, 0, 0),
        await desktop.ask("GetGeometry", id),
      ]);
    const before = await look();
    point("mousedown", 1);
    await waitUntil("the window to follow", async () => {
      point("mousemove", from[0] + 5, from[1], "mousemove", from[0] + 6, from[1]);
      return (await look()) !== before;
    });
    point("mousemove", ...to, "mouseup", 1);
  };

  test("the title bar moves the window, and a button in it can be clicked", async () => {
    await drag([400, 120], [450, 180]);
    await expect.poll(bounds).toEqual({ x: 150, y: 160, width: 600, height: 400 });
    await pointAt([170, 180], "page");
    point("click", 1);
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
