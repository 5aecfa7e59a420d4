/** Title, zoom factor and visibility of the main window. */
import { focusManager } from "@tanstack/react-query";
import config from "@/config";
import { registerCommand } from "@/core/commander";
import { asStop, type Stop } from "@/core/events";
import { type Lang, lang, onLangChange } from "@/core/lang";
import { getLocalConfig } from "@/core/local-config";
import { getCurrentNotice, onNoticeUpdate } from "@/core/notice";
import {
  type AutoLoginResult,
  getAllUserConfig,
  onUserAutoLogin,
  onUserConfigChange,
  onUserLogin,
  onUserLogout,
} from "@/core/profile";
import platform from "@/platform";
import { isGlobalShortcutAvailable, registerShortcut, unregisterGlobalShortcut } from "./shortcut";

declare module "@/core/commander" {
  interface CommandMap {
    "shortcut.focusWindowHotkey": [];
  }
}

/** The default is the zoom factor in this computer's settings. */
export function applyZoomFactor(factor?: unknown): void {
  const zoom = Number(factor || getLocalConfig("local.ui.zoomFactor"));
  if (zoom > 0) platform.call("ui.setZoomFactor", zoom).catch(console.error);
}

export function setTitle(title: string): void {
  if (platform.has("ui.setWindowTitle")) platform.call("ui.setWindowTitle", title);
  else document.title = title;
}

function updateTitle(): void {
  const { userInfo, tray } = getCurrentNotice() ?? {};
  const title = lang.string("app.title", config.pkg.displayName);
  setTitle([title, userInfo, tray?.label].filter(Boolean).join(" - "));
}

const showWindow = (): void => {
  platform.call("ui.showAndFocusWindow").catch(console.error);
};

const putWindowAway = (): void => {
  platform.call("ui.putWindowAway").catch(console.error);
};

/** The system may have started the first window hidden. */
function showAfterStart(result: AutoLoginResult): void {
  if (!platform.call("ui.isFirstMainWindow") || platform.call("ui.isWindowOpenAndFocus")) return;
  const staysAsItIs = result === "success" && getAllUserConfig()?.hideWindowOnOpenAtLogin;
  if (!staysAsItIs) showWindow();
  // Without a tray icon, this minimises the window to the taskbar.
  else if (!platform.call("ui.isWindowVisible")) putWindowAway();
}

async function leaveTaskbar(): Promise<void> {
  if (!getAllUserConfig()?.removeFromTaskbarOnHide) return;
  // Keep the taskbar button when there is no tray icon.
  if (await platform.call("ui.hasTray")) await platform.call("ui.setShowInTaskbar", false);
}

async function leaveWithFocus(): Promise<void> {
  if (!getAllUserConfig()?.hideWindowOnBlur) return;
  if (await platform.call("ui.isOtherProgramFocused")) await platform.call("ui.putWindowAway");
}

function toggleWindow(): void {
  if (platform.call("ui.isWindowOpenAndFocus")) putWindowAway();
  else showWindow();
}

function showLanguage({ name = "" }: Pick<Lang, "name">): void {
  // Fonts and line breaks depend on this attribute.
  document.documentElement.lang = name;
  updateTitle();
}

/** Shortcuts are registered from login to logout. */
const startShortcuts = (): Stop =>
  asStop(
    onUserLogin((_, error) => {
      if (!error) registerShortcut();
    }),
    onUserLogout(() => unregisterGlobalShortcut()),
    onUserConfigChange((changes) => {
      if (Object.keys(changes).some((key) => key.startsWith("shortcut."))) registerShortcut();
    }),
  );

export function startWindowPresence(): Stop {
  applyZoomFactor();
  return asStop(
    platform.call("ui.onWindowMinimize", () => void leaveTaskbar().catch(console.error)),
    // Views that show current data ask again. The browser doesn't report that the window was hidden.
    platform.call("ui.onWindowFocus", () => focusManager.onFocus()),
    platform.call("ui.onWindowBlur", () => void leaveWithFocus().catch(console.error)),
    // Wait until the login form is rendered, because reading the window's state takes time.
    onUserAutoLogin((result) => {
      requestIdleCallback(() => showAfterStart(result), { timeout: 200 });
    }),
    onLangChange(showLanguage),
    onNoticeUpdate(updateTitle),
    ...(isGlobalShortcutAvailable() ? [startShortcuts()] : []),
  );
}

if (isGlobalShortcutAvailable()) {
  registerCommand("shortcut.focusWindowHotkey", toggleWindow, null, { apiLevel: 2 });
}
