import type { SessionBus } from "@host/bus/session-bus";
import { openSessionBus, type TestBus } from "@host/testing/session-bus";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";

let bus: TestBus;
let desktop: SessionBus;
let application: Application;
/** The icons in the tray, each by the name of its connection to the bus. */
const icons: string[] = [];

beforeAll(async () => {
  bus = await openSessionBus();
  desktop = bus.desktop;
  const watcher = {
    RegisterStatusNotifierItem: (name: string) => void icons.push(name),
    IsStatusNotifierHostRegistered: true,
  };
  desktop.offer("/StatusNotifierWatcher", watcher, {
    name: "org.kde.StatusNotifierWatcher",
    methods: { RegisterStatusNotifierItem: ["s", ""] },
    // The browser asks for it too.
    properties: { IsStatusNotifierHostRegistered: "b" },
  });
  await desktop.requestName("org.kde.StatusNotifierWatcher");
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank", DBUS_SESSION_BUS_ADDRESS: bus.address };
  application = await startApplication({ windowManager: true, env });
});
afterAll(async () => {
  await application?.stop();
  bus?.stop();
});

/** Does what a main window's interface does once it is drawn, and waits for the icon. */
async function showInterface(windowName: string) {
  const page = await application.page(windowName);
  await page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });
  const count = icons.length;
  await page.evaluate(async (name) => {
    const told: unknown[] = [];
    Object.assign(window, { told });
    shellAPI.ipc.on.requestOpenFromTray((_event, source) => told.push(source));
    shellAPI.ipc.on["app.window.willClose"]((_event, reason) => told.push(reason));
    const texts = { "common.open": "Open", "menu.createNewWindow": "New", "common.exit": "Exit" };
    await tavoAPI.changeLang(name, "en", texts);
    await tavoAPI.handleMainWinUIReady(name, {});
  }, windowName);
  const name = await waitFor("the icon", () => icons[count]);
  return { page, name };
}

/** The items stand in the menu in the order of their numbers. */
async function clickItem(name: string, label: string): Promise<void> {
  const menu = { name, path: "/Menu", interface: "com.canonical.dbusmenu" };
  const layout = JSON.stringify(await desktop.call(menu, "GetLayout", "iias", 0, -1, []));
  const id = layout.match(new RegExp(`\\[(\\d+),\\[(?:(?!\\[\\d+,\\[\\[).)*"${label}"`))?.[1];
  await desktop.call(menu, "Event", "isvu", Number(id), "clicked", ["s", ""], 0);
}

test("each main window has an icon that brings it back, opens another and closes it", async () => {
  const { page, name } = await showInterface("main-1");
  await expect.poll(() => page.evaluate(() => tavoAPI.hasTray("main-1"))).toBe(true);
  await page.evaluate(() => shellAPI.currentWindow.hide());
  const icon = { name, path: "/StatusNotifierItem", interface: "org.kde.StatusNotifierItem" };
  await desktop.call(icon, "Activate", "ii", 0, 0);
  await expect.poll(() => page.evaluate(() => shellAPI.currentWindow.isVisible())).toBe(true);

  await clickItem(name, "New");
  const second = await showInterface("main-2");
  expect(second.name).not.toBe(name);
  await clickItem(second.name, "Exit");
  const readTold = () => Reflect.get(window, "told");
  await expect.poll(() => second.page.evaluate(readTold)).toEqual(["quit"]);
  expect(await page.evaluate(readTold)).toEqual(["tray-icon"]);
});
