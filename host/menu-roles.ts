/** Labels, accelerators and actions of menu roles. */
import { app } from "./app";
import type { BrowserWindow } from "./browser-window";

interface Role {
  label: string;
  accelerator?: string;
  run(window: BrowserWindow): void;
}

const inPage = (
  label: string,
  accelerator: string | undefined,
  run: (contents: BrowserWindow["webContents"]) => void,
): Role => ({ label, accelerator, run: ({ webContents }) => run(webContents) });

const roles: Record<string, Role> = {
  undo: inPage("Undo", "CommandOrControl+Z", (contents) => contents.undo()),
  redo: inPage("Redo", "Shift+CommandOrControl+Z", (contents) => contents.redo()),
  cut: inPage("Cut", "CommandOrControl+X", (contents) => contents.cut()),
  copy: inPage("Copy", "CommandOrControl+C", (contents) => contents.copy()),
  paste: inPage("Paste", "CommandOrControl+V", (contents) => contents.paste()),
  delete: inPage("Delete", undefined, (contents) => contents.delete()),
  selectall: inPage("Select All", "CommandOrControl+A", (contents) => contents.selectAll()),
  reload: inPage("Reload", "CmdOrCtrl+R", (contents) => contents.reload()),
  minimize: {
    label: "Minimize",
    accelerator: "CommandOrControl+M",
    run: (window) => window.minimize(),
  },
  close: {
    label: "Close Window",
    accelerator: "CommandOrControl+W",
    run: (window) => window.close(),
  },
  togglefullscreen: {
    label: "Toggle Full Screen",
    accelerator: "F11",
    run: (window) => window.setFullScreen(!window.isFullScreen()),
  },
  quit: { label: "Quit", accelerator: "CommandOrControl+Q", run: () => app.quit() },
};

export const findRole = (name: string | undefined): Role | undefined =>
  name && Object.hasOwn(roles, name.toLowerCase()) ? roles[name.toLowerCase()] : undefined;
