/** Windows of the host's own dialogs. They also work when other pages have crashed. */
import { BrowserWindow } from "@host/browser-window";
import { screen } from "@host/screen";
import type { WebContents } from "@host/web-contents";
import { x11 } from "@host/x11/client";
import type * as Electron from "electron";
import { type CreateElement, createElement, dialogStyle } from "./dialog-page";

export interface Size {
  width: number;
  height: number;
}

interface Dialog<View, Answer> {
  view: View;
  /** Fills the page. Its source text is injected there, so it can only use its arguments. */
  fill(view: View, create: CreateElement): { size: Size };
  /** Waits for the answer. The result of `fill` is the page's variable `page`. */
  ask(page: WebContents): Promise<Answer>;
  /** The answer if the window closes. */
  whenClosed: Answer;
}

/** Centres the window over its parent, else on the primary display. */
async function choosePlace({ width, height }: Size, parent: BrowserWindow | null) {
  if (parent?.isVisible()) await parent.placed;
  const area = parent?.isVisible() ? parent.getBounds() : screen.getPrimaryDisplay().workArea;
  return {
    x: Math.max(0, Math.round(area.x + (area.width - width) / 2)),
    y: Math.max(0, Math.round(area.y + (area.height - height) / 2)),
  };
}

let lastPage = 0;

/** Opens an empty page in the language of its parent and returns the parent's colour scheme. */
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
  } else await box.loadURL(`data:text/html,message-${++lastPage}`);
  return "light dark";
}

export async function showDialogWindow<View, Answer>(
  parent: BrowserWindow | null,
  { view, fill, ask, whenClosed }: Dialog<View, Answer>,
): Promise<Answer> {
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
  const closed = new Promise<Answer>((resolve) => {
    box.once("closed", () => resolve(whenClosed));
  });
  const closeBox = () => box.destroy();
  parent?.once("closed", closeBox);
  // The page handles the close request as an answer.
  box.on("close", (event) => event.preventDefault());
  let cover: number | null = null;
  try {
    const textContent = `${dialogStyle} :root { color-scheme: ${await openPage(box, parent)}; }`;
    const { webContents } = box;
    await webContents.executeJavaScript(`
      create = ${createElement};
      document.head.append(create("style", ${JSON.stringify({ textContent })}));
      page = (${fill})(${JSON.stringify(view)}, create);
      void 0`);
    const size = (await webContents.executeJavaScript("page.size")) as Size;
    box.setBounds({ ...size, ...(await choosePlace(size, parent)) });
    const id = await box.xWindow;
    await x11.call("makeDialog", id);
    if (parent) cover = await x11.call("coverWindow", await parent.xWindow);
    // The upper margin of the box works as a title bar.
    await x11.call("setGrips", id, { canMove: true, canResize: false });
    const margin = { isDraggable: true, x: 0, y: 0, width: size.width, height: 20 };
    await x11.call("setDragRegion", id, [margin]);
    box.once("show", () => x11.call("setWindowState", id, true, "_NET_WM_STATE_MODAL"));
    box.show();
    return await Promise.race([ask(webContents), closed]);
  } finally {
    parent?.off("closed", closeBox);
    if (cover !== null) await x11.call("uncoverWindow", cover);
    closeBox();
  }
}
