/** The `dialog` module: message boxes and file dialogs. */
import type * as Electron from "electron";
import { BrowserWindow } from "./browser-window";
import { askHost } from "./dialog/ask-host";
import { askPortal } from "./dialog/ask-portal";
import { askProgram } from "./dialog/ask-program";
import {
  describeOpening,
  describeSaving,
  type FileAnswer,
  type FileQuestion,
} from "./dialog/file-question";
import { showMessageBox } from "./dialog/message-box";

/** The parent window is optional. */
type Arguments<Options> = [options: Options] | [window: Electron.BaseWindow, options: Options];

function split<Options>(args: Arguments<Options>): [BrowserWindow | null, Options] {
  if (args.length === 1) return [null, args[0]];
  const [wanted, options] = args;
  const window = BrowserWindow.getAllWindows().find((known: object) => known === wanted);
  return [window ?? null, options];
}

export async function askForFiles(
  window: BrowserWindow | null,
  question: FileQuestion,
): Promise<FileAnswer> {
  const answer =
    (await askPortal(question, window && (await window.xWindow))) ??
    (await askProgram(question, window));
  return answer ?? askHost(question, window);
}

export const dialog = {
  showMessageBox: (...args: Arguments<Electron.MessageBoxOptions>) =>
    showMessageBox(...split(args)),
  showOpenDialog: async (...args: Arguments<Electron.OpenDialogOptions>) => {
    const [window, options] = split(args);
    const filePaths = await askForFiles(window, describeOpening(options));
    return { canceled: filePaths.length === 0, filePaths };
  },
  showSaveDialog: async (...args: Arguments<Electron.SaveDialogOptions>) => {
    const [window, options] = split(args);
    const [filePath = ""] = await askForFiles(window, describeSaving(options));
    return { canceled: filePath === "", filePath };
  },
} satisfies Pick<Electron.Dialog, "showMessageBox" | "showOpenDialog" | "showSaveDialog">;
