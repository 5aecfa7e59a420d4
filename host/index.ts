/** Replaces the module `electron` in the main process, as far as the application uses it. */
import "./file-fields";
import "./frameless";
import "./guests/attach";
import "./new-pages";
import "./notifications";

export { app } from "./app";
export { BrowserWindow } from "./browser-window";
export { ClipboardItem, clipboard } from "./clipboard";
export { desktopCapturer } from "./desktop-capturer";
export { dialog } from "./dialog";
export { globalShortcut } from "./global-shortcut";
export { ipcMain } from "./ipc-main";
export { Menu } from "./menu";
export { nativeImage } from "./native-image";
export { nativeTheme } from "./native-theme";
export { screen } from "./screen";
export { session } from "./session";
export { shell } from "./shell";
export { systemPreferences } from "./system-preferences";
export { Tray } from "./tray";
export { webContents } from "./web-contents";
