/** Services of other desktop programs, simulated on a separate session bus. */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SessionBus } from "./bus/session-bus";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";
import { openSessionBus, type TestBus } from "./testing/session-bus";

let bus: TestBus;
let desktop: SessionBus;
let application: TestApplication;
let running: RunningApplication;

beforeAll(async () => {
  bus = await openSessionBus();
  desktop = bus.desktop;
  application = await prepareApplication({ windowManager: false });
  running = await application.start({ env: { DBUS_SESSION_BUS_ADDRESS: bus.address } });
});
afterAll(async () => {
  await application.stop();
  bus.stop();
});

test("a tray that starts later shows the icon with its tooltip and menu", async () => {
  await running.run((electron) => {
    const pixel =
      "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
    const image = electron.nativeImage.createFromDataURL(`data:image/png;base64,${pixel}`);
    const tray = new electron.Tray(image);
    const log: string[] = [];
    Object.assign(globalThis, { log });
    tray.on("click", () => log.push("icon"));
    tray.setToolTip("3 new");
    tray.setContextMenu(
      electron.Menu.buildFromTemplate([
        { label: "Open", click: () => log.push("Open") },
        { type: "separator" },
        { label: "Mute", type: "checkbox", checked: true, click: () => log.push("Mute") },
      ]),
    );
  });

  const registered = new Promise<string>((resolve) => {
    const watcher = { RegisterStatusNotifierItem: (name: string) => resolve(name) };
    desktop.offer("/StatusNotifierWatcher", watcher, {
      name: "org.kde.StatusNotifierWatcher",
      methods: { RegisterStatusNotifierItem: ["s", ""] },
    });
  });
  await desktop.requestName("org.kde.StatusNotifierWatcher");
  const name = await registered;
  const icon = { name, path: "/StatusNotifierItem", interface: "org.kde.StatusNotifierItem" };
  const menu = { name, path: "/Menu", interface: "com.canonical.dbusmenu" };
  const read = async (property: string) => {
    const properties = { ...icon, interface: "org.freedesktop.DBus.Properties" };
    return desktop.call(properties, "Get", "ss", icon.interface, property);
  };
  expect(JSON.stringify(await read("ToolTip"))).toContain("3 new");
  expect(JSON.stringify(await read("IconPixmap"))).toContain("[1,1,");

  type Item = [id: number, properties: [string, [unknown, [unknown]]][]];
  const layout = await desktop.call(menu, "GetLayout", "iias", 0, -1, []);
  const [, [, , children]] = layout as [number, [number, unknown, [unknown, [Item]][]]];
  const items = children.map(([, [[id, properties]]]) => {
    return { id, ...Object.fromEntries(properties.map(([key, [, [value]]]) => [key, value])) };
  });
  expect(items).toMatchObject([
    { label: "Open" },
    { type: "separator" },
    { label: "Mute", "toggle-state": 1 },
  ]);

  await desktop.call(icon, "Activate", "ii", 0, 0);
  await desktop.call(menu, "Event", "isvu", items[0]?.id, "clicked", ["s", ""], 0);
  await waitUntil("the clicks", () =>
    running.run(() => Reflect.get(globalThis, "log").join() === "icon,Open"),
  );
});

test("files selected in the desktop's own dialog are returned", async () => {
  const path = "/org/freedesktop/portal/desktop";
  const asked: unknown[] = [];
  const portal = {
    OpenFile: (
      parent: string,
      title: string,
      options: [string, [unknown, [unknown]]][],
      { sender }: { sender: string },
    ) => {
      const given = Object.fromEntries(options.map(([name, [, [value]]]) => [name, value]));
      asked.push(parent, title, given);
      const caller = sender.slice(1).replace(".", "_");
      const request = `${path}/request/${caller}/${given.handle_token}`;
      const uris = ["file:///tmp/%E6%8A%A5%E5%91%8A%201.txt", "file:///tmp/b"];
      const results = [["uris", ["as", uris]]];
      desktop.tell(request, "org.freedesktop.portal.Request", "Response", "ua{sv}", 0, results);
      return request;
    },
  };
  desktop.offer(path, portal, {
    name: "org.freedesktop.portal.FileChooser",
    methods: { OpenFile: ["ssa{sv}", "o"] },
  });
  await desktop.requestName("org.freedesktop.portal.Desktop");
  const answer = await running.run((electron) =>
    electron.dialog.showOpenDialog({
      title: "Pictures",
      filters: [{ name: "PNG", extensions: ["png"] }],
      properties: ["openFile", "multiSelections"],
    }),
  );
  expect(answer).toEqual({ canceled: false, filePaths: ["/tmp/报告 1.txt", "/tmp/b"] });
  expect(asked).toMatchObject([
    "",
    "Pictures",
    { multiple: true, filters: [["PNG", [[0, "*.[pP][nN][gG]"]]]] },
  ]);
});
