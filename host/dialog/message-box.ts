/** Message boxes, in windows of their own. They also work when other pages have crashed. */
import { app } from "@host/app";
import { BrowserWindow } from "@host/browser-window";
import { screen } from "@host/screen";
import { x11 } from "@host/x11/client";
import type * as Electron from "electron";
import {
  fillMessagePage,
  type MessageAnswer,
  type MessagePage,
  type MessageView,
  messageStyle,
} from "./message-page";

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

interface Size {
  width: number;
  height: number;
}

/** Centres the box over its parent window, else on the primary display. */
async function choosePlace({ width, height }: Size, parent: BrowserWindow | null) {
  if (parent?.isVisible()) await parent.placed;
  const area = parent?.isVisible() ? parent.getBounds() : screen.getPrimaryDisplay().workArea;
  return {
    x: Math.max(0, Math.round(area.x + (area.width - width) / 2)),
    y: Math.max(0, Math.round(area.y + (area.height - height) / 2)),
  };
}

let lastBox = 0;

/** Opens the box's page in the language of its parent and returns the parent's colour scheme. */
async function openPage(box: BrowserWindow, parent: BrowserWindow | null): Promise<string> {
  const windows = [parent, ...BrowserWindow.getAllWindows()];
  const opener = windows.find((window) => {
    // A window that is still opening has no page yet.
    return window && window.webContents.targetId !== "" && !window.webContents.isCrashed();
  });
  if (opener && (await box.openFrom(opener))) {
    const code = "[getComputedStyle(document.body).colorScheme, document.documentElement.lang]";
    const [scheme, lang] = (await opener.webContents.executeJavaScript(code)) as string[];
    // Chinese and Japanese fonts draw some characters differently.
    const language = JSON.stringify(lang);
    await box.webContents.executeJavaScript(`void (document.documentElement.lang = ${language})`);
    if (scheme === "light" || scheme === "dark") return scheme;
  } else await box.loadURL(`data:text/html,message-${++lastBox}`);
  return "light dark";
}

export async function showMessageBox(
  parent: BrowserWindow | null,
  options: Electron.MessageBoxOptions,
): Promise<MessageAnswer> {
  const view = describeMessage(options);
  const box = new BrowserWindow({
    isHelper: true,
    show: false,
    width: 500,
    height: 400,
    frame: false,
    resizable: false,
    skipTaskbar: parent !== null,
    ...(parent && { parent: parent as unknown as Electron.BrowserWindow }),
  });
  const closed = new Promise<MessageAnswer>((resolve) => {
    const answer = { response: view.cancelId, checkboxChecked: view.checkbox?.isChecked ?? false };
    box.once("closed", () => resolve(answer));
  });
  const closeBox = () => box.destroy();
  parent?.once("closed", closeBox);
  // The page handles the close request as an answer.
  box.on("close", (event) => event.preventDefault());
  let id = 0;
  try {
    const style = `${messageStyle} :root { color-scheme: ${await openPage(box, parent)}; }`;
    const { webContents } = box;
    const args = [view, style].map((value) => JSON.stringify(value)).join();
    await webContents.executeJavaScript(`void (page = (${fillMessagePage})(${args}))`);
    const size = (await webContents.executeJavaScript("page.size")) as MessagePage["size"];
    box.setBounds({ ...size, ...(await choosePlace(size, parent)) });
    id = await box.xWindow;
    await x11.call("beginDialog", id, parent && (await parent.xWindow));
    // The upper margin of the box works as a title bar.
    await x11.call("setGrips", id, { canMove: true, canResize: false });
    const margin = { isDraggable: true, x: 0, y: 0, width: size.width, height: 20 };
    await x11.call("setDragRegion", id, [margin]);
    box.once("show", () => x11.call("setWindowState", id, true, "_NET_WM_STATE_MODAL"));
    box.show();
    const answer = webContents.executeJavaScript("page.answer") as Promise<MessageAnswer>;
    return await Promise.race([answer, closed]);
  } finally {
    parent?.off("closed", closeBox);
    if (id) await x11.call("endDialog", id);
    closeBox();
  }
}
