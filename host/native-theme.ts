/**
 * The `nativeTheme` module: reads whether the desktop prefers dark colours, and follows changes.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type * as Electron from "electron";
import { app } from "./app";
import { openSessionBus, type Service } from "./bus/session-bus";
import { getPath } from "./paths";

const settings: Service = {
  name: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
  interface: "org.freedesktop.portal.Settings",
};
const key = ["org.freedesktop.appearance", "color-scheme"] as const;
const dark = 1;

type Variant = [signature: unknown, [value: unknown]];

/** The portal wraps the value in one or two variants. */
function readValue(value: unknown): unknown {
  return Array.isArray(value) ? readValue((value as Variant)[1]?.[0]) : value;
}

/** The GTK settings, for desktops without a portal. */
function readToolkitSettings(): boolean {
  const { GTK_THEME: theme } = process.env;
  if (theme) return /[:-]dark$/i.test(theme);
  try {
    const text = readFileSync(join(getPath("appData"), "gtk-3.0", "settings.ini"), "utf8");
    return /^gtk-application-prefer-dark-theme\s*=\s*(1|true)/im.test(text);
  } catch {
    return false;
  }
}

let isDark = readToolkitSettings();

async function followDesktop(): Promise<void> {
  const bus = await openSessionBus();
  if (!bus || !(await bus.offers(settings))) return;
  await bus.onSignal(settings, "SettingChanged", (group, name, value) => {
    if (group === key[0] && name === key[1]) isDark = readValue(value) === dark;
  });
  isDark = readValue(await bus.call(settings, "Read", "ss", ...key)) === dark;
}

app.once("ready", () => {
  // Without a portal the GTK settings apply.
  followDesktop().catch(() => {});
});

export const nativeTheme = {
  get shouldUseDarkColors(): boolean {
    return isDark;
  },
} satisfies Pick<Electron.NativeTheme, "shouldUseDarkColors">;
