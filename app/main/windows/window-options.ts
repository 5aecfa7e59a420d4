import { join } from "node:path";
import { app, type BrowserWindowConstructorOptions, type WebPreferences } from "electron";
import { isLinux, isMac } from "@/main/platform";

/** How every window of the application looks: without a frame, since its page draws one. */
export const getWindowLook = (): BrowserWindowConstructorOptions => ({
  frame: false,
  visualEffectState: "active",
  autoHideMenuBar: !isMac,
  ...(isMac ? { titleBarStyle: "hidden" } : { backgroundColor: "#ffffff" }),
  ...(isLinux && { icon: join(app.getAppPath(), "resources", "icon-modern.png") }),
});

/** A page reaches the machine through the bridge only, and never around it. */
export const getPageSettings = (): WebPreferences => ({
  preload: join(app.getAppPath(), "dist", "preload.cjs"),
  nodeIntegration: false,
  contextIsolation: true,
  sandbox: false,
  webviewTag: true,
  zoomFactor: 1,
});
