/** Stands in for Electron's module `electron`, as far as the main process uses it. */
export { app } from "./app";
export { BrowserWindow } from "./browser-window";
export { ipcMain } from "./ipc-main";
export { session } from "./session";
export { webContents } from "./web-contents";
