import { app } from "@host/app";
import type { BrowserWindow } from "@host/browser-window";
import type * as Electron from "electron";
import { showDialogWindow } from "./dialog-window";
import { fillMessagePage, type MessageAnswer, type MessageView } from "./message-page";

const isRefusal = (label: string) => ["cancel", "no"].includes(label.toLowerCase());

export function describeMessage(options: Electron.MessageBoxOptions): MessageView {
  const labels = options.buttons?.length ? options.buttons : ["OK"];
  const refusal = labels.findIndex(isRefusal);
  const defaultId = options.defaultId ?? 0;
  return {
    title: options.title || app.getName(),
    texts: [options.title, options.message, options.detail].filter((text) => text !== undefined),
    buttons: options.normalizeAccessKeys
      ? labels.map((label) => label.replace(/&(.)/g, "$1"))
      : labels,
    defaultId: defaultId in labels ? defaultId : 0,
    cancelId: options.cancelId ?? Math.max(0, refusal),
    checkbox: options.checkboxLabel
      ? { label: options.checkboxLabel, isChecked: options.checkboxChecked ?? false }
      : null,
  };
}

export function showMessageBox(
  parent: BrowserWindow | null,
  options: Electron.MessageBoxOptions,
): Promise<MessageAnswer> {
  const view = describeMessage(options);
  return showDialogWindow(parent, {
    view,
    fill: fillMessagePage,
    ask: (page) => page.executeJavaScript("page.answer") as Promise<MessageAnswer>,
    whenClosed: { response: view.cancelId, checkboxChecked: view.checkbox?.isChecked ?? false },
  });
}
