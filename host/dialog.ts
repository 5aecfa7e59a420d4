import type * as Electron from "electron";
import type { BrowserWindow } from "./browser-window";
import { showMessageBox } from "./dialog/message-box";

/** The window that a dialog belongs to may be left out. */
type Arguments<Options> = [options: Options] | [window: BrowserWindow, options: Options];

const split = <Options>(args: Arguments<Options>): [BrowserWindow | null, Options] =>
  args.length === 1 ? [null, args[0]] : args;

export const dialog = {
  showMessageBox: (...args: Arguments<Electron.MessageBoxOptions>) =>
    showMessageBox(...split(args)),
};
