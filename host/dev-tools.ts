/** Opens the browser's developer tools in a separate window. */
import { engine } from "./engine/engine";
import { findXWindow } from "./find-window";
import { x11 } from "./x11/client";

const size = { width: 1000, height: 700 };
const look = {
  frame: true,
  skipTaskbar: false,
  onTop: false,
  maximized: false,
  fullScreen: false,
  kiosk: false,
  transientFor: null,
  position: null,
  minimumSize: [0, 0],
  maximumSize: [0, 0],
  resizable: true,
};

/** Target ids of open developer tools, by the page that they inspect. */
const openTools = new Map<string, string>();

export async function openDevTools(page: string): Promise<void> {
  const { browser } = engine;
  const { targetId } = await browser.send("Target.openDevTools", { targetId: page });
  if (openTools.get(page) === targetId) {
    await browser.send("Target.activateTarget", { targetId });
    return;
  }
  openTools.set(page, targetId);
  const closed = new Promise<void>((resolve) => {
    const watch = () =>
      browser.once("Target.targetDestroyed", (event) => {
        if (event.targetId === targetId) resolve();
        else watch();
      });
    watch();
  });
  closed.then(() => {
    if (openTools.get(page) === targetId) openTools.delete(page);
  });
  const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId });
  const found = await findXWindow(windowId, size, closed);
  if (!found) return;
  await x11.call("showWindow", found.id, look);
  await x11.call("activateWindow", found.id);
}

export async function closeDevTools(page: string): Promise<void> {
  const targetId = openTools.get(page);
  openTools.delete(page);
  if (targetId) await engine.browser.send("Target.closeTarget", { targetId });
}

export const hasDevTools = (page: string): boolean => openTools.has(page);
