/** The window that covers one display while people cut out a screenshot. */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { app, BrowserWindow, type Display, Menu } from "electron";
import { isMac, isWindows } from "@/main/platform";
import { OVERLAY_FILE } from "@/main/windows/window-url";

function buildAddress({ id }: Display): string {
  const url = pathToFileURL(join(app.getAppPath(), OVERLAY_FILE));
  url.search = new URLSearchParams({ DEBUG: "1", id: String(id) }).toString();
  return url.href;
}

function keepOnTop(overlay: BrowserWindow): void {
  if (isWindows) overlay.setAlwaysOnTop(true, "screen-saver");
  else overlay.setAlwaysOnTop(true);
}

/** Brings an overlay before everything else and gives it the keyboard. */
export function raiseOverlay(overlay: BrowserWindow): void {
  keepOnTop(overlay);
  overlay.moveTop();
  overlay.focus();
}

/** Makes a hidden overlay. Its page has a bridge of its own, which can do little. */
export async function createOverlay(display: Display): Promise<BrowserWindow> {
  const overlay = new BrowserWindow({
    ...display.bounds,
    show: false,
    alwaysOnTop: true,
    frame: false,
    movable: false,
    resizable: false,
    minimizable: false,
    maximizable: false,
    closable: false,
    transparent: true,
    hasShadow: false,
    skipTaskbar: true,
    acceptFirstMouse: true,
    enableLargerThanScreen: true,
    ...(isMac && { titleBarStyle: "hidden" }),
    webPreferences: {
      preload: join(app.getAppPath(), "dist", "preload-screenshot.cjs"),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      // It takes up its picture while it is still hidden.
      backgroundThrottling: false,
    },
  });
  overlay.on("focus", () => keepOnTop(overlay));
  overlay.webContents.on("context-menu", (_event, { x, y, isEditable }) => {
    if (isEditable) return;
    const click = () => overlay.webContents.inspectElement(x, y);
    Menu.buildFromTemplate([{ label: "Inspect Element", click }]).popup({ window: overlay });
  });
  const address = buildAddress(display);
  try {
    await overlay.loadURL(address);
  } catch (error) {
    console.error(`>> SCREENSHOT: Cannot load url in window ${address}`);
    overlay.destroy();
    throw error;
  }
  return overlay;
}

/** Runs one of the functions that the overlay's page offers. */
export const callOverlay = (
  overlay: BrowserWindow,
  name: "updateScreenshot" | "stopSelectArea",
  ...args: readonly (string | null)[]
): Promise<unknown> =>
  overlay.webContents.executeJavaScript(
    `${name}(${args.map((value) => JSON.stringify(value)).join()})`,
  );

export function showOverlay(overlay: BrowserWindow, { bounds }: Display): void {
  overlay.setBounds(bounds, false);
  if (isMac) {
    // What was to hide it after the last screenshot.
    for (const event of ["resize", "show"] as const) overlay.removeAllListeners(event);
    overlay.setIgnoreMouseEvents(false);
    overlay.setFullScreen(true);
  } else overlay.setKiosk(true);
  keepOnTop(overlay);
  overlay.show();
  overlay.moveTop();
  console.log(">> SCREENSHOT: show window", overlay.id, bounds);
}

export function hideOverlay(overlay: BrowserWindow): void {
  overlay.setAlwaysOnTop(false);
  if (isMac) {
    // Leaving full screen takes a while, and the system shows the window once more at its end.
    overlay.setIgnoreMouseEvents(true);
    overlay.once("resize", () => {
      overlay.hide();
      overlay.once("show", () => overlay.hide());
    });
    overlay.setFullScreen(false);
  } else {
    overlay.setKiosk(false);
    overlay.hide();
  }
  callOverlay(overlay, "stopSelectArea").catch((error) =>
    console.error(">> SCREENSHOT: cannot stop the selection", error),
  );
}
