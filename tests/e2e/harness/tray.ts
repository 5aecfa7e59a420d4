import type { SessionBus } from "@host/bus/session-bus";
import { openSessionBus } from "@host/testing/session-bus";

export interface TestTray {
  readonly desktop: SessionBus;
  /** Environment for the application. */
  readonly env: Record<string, string>;
  /** Bus names of the icons, the newest last. */
  readonly icons: readonly string[];
  press(name: string): Promise<unknown>;
  /** Clicks an item of the icon's menu. */
  choose(name: string, label: string): Promise<void>;
  stop(): void;
}

/** Opens a session bus with a tray, since test machines may have none. */
export async function openTray(): Promise<TestTray> {
  const bus = await openSessionBus();
  const { desktop } = bus;
  const icons: string[] = [];
  const watcher = {
    RegisterStatusNotifierItem: (name: string) => void icons.push(name),
    IsStatusNotifierHostRegistered: true,
  };
  desktop.offer("/StatusNotifierWatcher", watcher, {
    name: "org.kde.StatusNotifierWatcher",
    methods: { RegisterStatusNotifierItem: ["s", ""] },
    // The browser reads this property, too.
    properties: { IsStatusNotifierHostRegistered: "b" },
  });
  await desktop.requestName("org.kde.StatusNotifierWatcher");
  return {
    desktop,
    env: { DBUS_SESSION_BUS_ADDRESS: bus.address },
    icons,
    press(name) {
      const icon = { name, path: "/StatusNotifierItem", interface: "org.kde.StatusNotifierItem" };
      return desktop.call(icon, "Activate", "ii", 0, 0);
    },
    async choose(name, label) {
      const menu = { name, path: "/Menu", interface: "com.canonical.dbusmenu" };
      const layout = JSON.stringify(await desktop.call(menu, "GetLayout", "iias", 0, -1, []));
      const id = layout.match(new RegExp(`\\[(\\d+),\\[(?:(?!\\[\\d+,\\[\\[).)*"${label}"`))?.[1];
      await desktop.call(menu, "Event", "isvu", Number(id), "clicked", ["s", ""], 0);
    },
    stop: () => bus.stop(),
  };
}
