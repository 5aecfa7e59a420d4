/** Windows that cover a display, as the screenshot overlay does. */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
} from "./testing/application";

let application: TestApplication;
let app: RunningApplication;

const run = (program: string, ...args: string[]) =>
  execFileSync(program, args, { env: { ...process.env, DISPLAY: application.display } });

beforeAll(async () => {
  application = await prepareApplication();
  run("xrandr", "--setmonitor", "*left", "800/200x900/200+0+0", "screen");
  run("xrandr", "--setmonitor", "right", "600/200x900/200+800+0", "none");
  app = await application.start();
});
afterAll(() => application?.stop());

test("the window covers its display, and takes the keyboard until it closes", async () => {
  await app.run(async ({ BrowserWindow }, url) => {
    const normal = new BrowserWindow({ width: 500, height: 400 });
    await normal.loadURL(`${url}1`);
    const bounds = { x: 800, y: 0, width: 600, height: 900 };
    const cover = new BrowserWindow({ ...bounds, show: false, frame: false, kiosk: true });
    await cover.loadURL(`${url}2`);
    Object.assign(globalThis, { normal, cover });
    const code = `addEventListener("keydown", ({ key }) => { document.title += key; })`;
    for (const window of [normal, cover]) await window.webContents.executeJavaScript(code);
  }, application.pageUrl("?WIN_NAME="));
  const read = () =>
    app.run(() => {
      const { normal, cover } = globalThis as unknown as Record<string, Electron.BrowserWindow>;
      return [normal?.isFocused(), cover?.isFocused(), cover?.getBounds()];
    });
  const bounds = { x: 800, y: 0, width: 600, height: 900 };
  await expect.poll(read).toEqual([true, false, bounds]);

  await app.run(() => (Reflect.get(globalThis, "cover") as Electron.BrowserWindow).show());
  await expect.poll(read).toEqual([false, true, bounds]);
  run("xdotool", "key", "a");
  await app.run(() => (Reflect.get(globalThis, "cover") as Electron.BrowserWindow).hide());
  await expect.poll(read).toEqual([true, false, bounds]);
  run("xdotool", "key", "b");
  const titles = () =>
    app.run(({ BrowserWindow }) =>
      Promise.all(
        BrowserWindow.getAllWindows().map((window) =>
          window.webContents.executeJavaScript("document.title"),
        ),
      ),
    );
  await expect.poll(titles).toEqual([expect.stringMatching(/b$/), expect.stringMatching(/a$/)]);
});

test("connecting or disconnecting a display is reported once", async () => {
  await app.run(({ screen }) => {
    const news: string[] = [];
    Object.assign(globalThis, { news });
    for (const name of ["display-added", "display-removed"] as const)
      screen.on(name as "display-added", (_event, { label }) => news.push(`${name} ${label}`));
    return news;
  });
  run("xrandr", "--delmonitor", "right");
  const read = () => app.run(() => Reflect.get(globalThis, "news"));
  await expect.poll(read).toEqual(["display-removed right"]);
  run("xrandr", "--setmonitor", "right", "600/200x900/200+800+0", "none");
  await expect.poll(read).toEqual(["display-removed right", "display-added right"]);
  run("xdotool", "mousemove", "900", "50");
  const nearest = await app.run(({ screen }) => {
    const point = screen.getCursorScreenPoint();
    return [point, screen.getDisplayNearestPoint(point).label];
  });
  expect(nearest).toEqual([{ x: 900, y: 50 }, "right"]);
});

test("a window over two displays keeps its size while it is hidden", async () => {
  const read = () => app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.getBounds());
  await app.run(async ({ BrowserWindow }, url) => {
    for (const window of BrowserWindow.getAllWindows()) window.destroy();
    await new BrowserWindow({ width: 500, height: 400, frame: false }).loadURL(url);
  }, application.pageUrl("?WIN_NAME=wide"));
  await expect.poll(read).toMatchObject({ width: 500 });
  const bounds = { x: 50, y: 50, width: 1200, height: 600 };
  run("xdotool", "getactivewindow", "windowmove", "50", "50", "windowsize", "1200", "600");
  await expect.poll(read).toEqual(bounds);
  await app.run(({ BrowserWindow }) => {
    const [window] = BrowserWindow.getAllWindows();
    window?.hide();
    return new Promise<void>((resolve) => {
      window?.once("show", () => resolve());
      window?.show();
    });
  });
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await read()).toEqual(bounds);
});
