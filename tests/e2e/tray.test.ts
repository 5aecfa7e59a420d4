import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { openTray, type TestTray } from "./harness/tray";

let tray: TestTray;
let application: Application;

beforeAll(async () => {
  tray = await openTray();
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank", ...tray.env };
  application = await startApplication({ env });
});
afterAll(async () => {
  await application?.stop();
  tray?.stop();
});

/** Reports the interface as ready, like a main window, and waits for the tray icon. */
async function showInterface(windowName: string) {
  const page = await application.page(windowName);
  await page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });
  const count = tray.icons.length;
  await page.evaluate(async (name) => {
    const told: unknown[] = [];
    Object.assign(window, { told });
    shellAPI.ipc.on.requestOpenFromTray((_event, source) => told.push(source));
    shellAPI.ipc.on["app.window.willClose"]((_event, reason) => told.push(reason));
    const texts = { "common.open": "Open", "menu.createNewWindow": "New", "common.exit": "Exit" };
    await tavoAPI.changeLang(name, "en", texts);
    await tavoAPI.handleMainWinUIReady(name, {});
  }, windowName);
  const name = await waitFor("the icon", () => tray.icons[count]);
  return { page, name };
}

test("each main window has a tray icon to show or close it, or to open another window", async () => {
  const { page, name } = await showInterface("main-1");
  await expect.poll(() => page.evaluate(() => tavoAPI.hasTray("main-1"))).toBe(true);
  await page.evaluate(() => shellAPI.currentWindow.hide());
  await tray.press(name);
  await expect.poll(() => page.evaluate(() => shellAPI.currentWindow.isVisible())).toBe(true);

  const texts = { "menu.createNewWindow": "Nouveau" };
  await page.evaluate((table) => tavoAPI.changeLang("main-1", "fr", table), texts);
  await tray.choose(name, "Nouveau");
  const second = await showInterface("main-2");
  expect(second.name).not.toBe(name);
  await tray.choose(second.name, "Exit");
  const readTold = () => Reflect.get(window, "told");
  await expect.poll(() => second.page.evaluate(readTold)).toEqual(["quit"]);
  expect(await page.evaluate(readTold)).toEqual(["tray-icon"]);
  // The browser must not add an icon.
  expect(tray.icons).toHaveLength(2);
});
