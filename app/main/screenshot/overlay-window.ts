/** The window that covers one display while the user selects a screenshot. */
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

/** Moves the overlay above all windows and focuses it. */
export function raiseOverlay(overlay: BrowserWindow): void {
  keepOnTop(overlay);
  overlay.moveTop();
  overlay.focus();
}

/** Creates a hidden overlay. Its page gets a smaller bridge than other pages. */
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
      // The page loads its picture while the window is still hidden.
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

/** Calls a global function of the overlay's page. */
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
    // Removes the listeners that `hideOverlay` added.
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
    // Leaving full screen is animated, and macOS shows the window again at the end.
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
