import { join } from "node:path";
import { app, type BrowserWindowConstructorOptions, type WebPreferences } from "electron";
import { isLinux, isMac } from "@/main/platform";

/** All application windows are frameless: the page draws the title bar. */
export const getWindowLook = (): BrowserWindowConstructorOptions => ({
  frame: false,
  visualEffectState: "active",
  autoHideMenuBar: !isMac,
  ...(isMac ? { titleBarStyle: "hidden" } : { backgroundColor: "#ffffff" }),
  ...(isLinux && { icon: join(app.getAppPath(), "resources", "icon-modern.png") }),
});

/** Pages access the machine only through the bridge. */
export const getPageSettings = (): WebPreferences => ({
  preload: join(app.getAppPath(), "dist", "preload.cjs"),
  nodeIntegration: false,
  contextIsolation: true,
  sandbox: false,
  webviewTag: true,
  zoomFactor: 1,
});
