/** Stands in for Electron's module `electron`, as far as the main process uses it. */
export { app } from "./app";
export { BrowserWindow } from "./browser-window";
export { ClipboardItem, clipboard } from "./clipboard";
export { desktopCapturer } from "./desktop-capturer";
export { dialog } from "./dialog";
export { globalShortcut } from "./global-shortcut";
export { ipcMain } from "./ipc-main";
export { Menu } from "./menu";
export { nativeImage } from "./native-image";
export { screen } from "./screen";
export { session } from "./session";
export { systemPreferences } from "./system-preferences";
export { webContents } from "./web-contents";
export { Tray } from "./tray";
