/*
 * Shows a native dialog with two buttons and turns the answer into a boolean.
 */
import { type BrowserWindow, dialog } from "electron";

interface Question {
  message: string;
  confirm: string;
  cancel: string;
}

/** Asks a yes-or-no question, modal to the window if there is one. */
export async function askQuestion(
  window: BrowserWindow | null,
  { message, confirm, cancel }: Question,
): Promise<boolean> {
  // Closing the dialog without a choice counts as cancelId, so it means no. The buttons are copied
  // below because "as const" makes them read-only.
  const options = {
    type: "question",
    message,
    buttons: [confirm, cancel],
    defaultId: 0,
    cancelId: 1,
  } as const;
  const { response } = await (window
    ? dialog.showMessageBox(window, { ...options, buttons: [...options.buttons] })
    : dialog.showMessageBox({ ...options, buttons: [...options.buttons] }));
  return response === 0;
}
