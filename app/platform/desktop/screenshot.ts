/** Takes a screenshot of an area that the user selects, and reads it from the clipboard. */
import { delay } from "@/utils/delay";

export interface Screenshot {
  /** A data URL. */
  readonly base64: string;
  readonly width?: number;
  readonly height?: number;
  readonly type?: "image/png";
}

/** Time for the windows below to repaint and for the desktop's fade-out animation. */
const REDRAW_TIME = 200;

let isRunning = false;

/** "window:<number>" of a capture source. The rest of its id depends on who asks for it. */
const windowOf = (sourceId: string): string => sourceId.split(":", 2).join(":");

/**
 * Returns the capture source of the window directly below this one. Sources are listed from top to
 * bottom.
 */
async function findWindowBelow(): Promise<string | undefined> {
  const sources = await shellAPI.desktopCapturerGetSources({
    types: ["window"],
    thumbnailSize: { width: 0, height: 0 },
  });
  const own = windowOf(shellAPI.currentWindow.getMediaSourceId());
  return sources[sources.findIndex(({ id }) => windowOf(id) === own) + 1]?.id;
}

/** Returns null if the user cancelled, which leaves the clipboard unchanged. */
async function take(): Promise<Screenshot | null> {
  // Reading the clipboard at the same time is safe: the user can't finish a selection that quickly.
  const [answer, before] = await Promise.all([
    tavoAPI.takeScreenshot(),
    shellAPI.clipboardFindImageMark(),
  ]);
  if (!answer?.clipboard || shellAPI.clipboardReadImageMark() === before) {
    console.log("canceled");
    return null;
  }
  const { clipboard: _, ...facts } = answer;
  console.log("completed", facts);
  return { ...facts, base64: shellAPI.clipboardReadImage().toDataURL() };
}

async function restorePlace(windowBelow: string): Promise<void> {
  try {
    await shellAPI.currentWindow.moveAbove(windowBelow);
  } catch (error) {
    console.warn("failed to restore window z-order", error);
  }
}

async function captureAndCutScreenImage(
  hideWindow = false,
): Promise<Screenshot | null | undefined> {
  if (isRunning) return null;
  const { currentWindow } = shellAPI;
  const isHidden = hideWindow && currentWindow.isVisible();
  isRunning = true;
  console.groupCollapsed("SCREENSHOT", isHidden ? "hidden current window" : "");
  let windowBelow: string | undefined;
  try {
    if (isHidden) {
      windowBelow = await findWindowBelow();
      await currentWindow.hide();
      await delay(REDRAW_TIME);
      return await take();
    }
    const screenshot = take();
    // Runs while the overlays are being prepared. If it fails, the window just stays on top
    // afterwards.
    windowBelow = await findWindowBelow().catch(() => undefined);
    return await screenshot;
  } catch (error) {
    console.warn("The screenshot has failed.", error);
    return undefined;
  } finally {
    if (windowBelow && (isHidden || currentWindow.isVisible())) await restorePlace(windowBelow);
    if (isHidden) {
      await currentWindow.show();
      await currentWindow.focus();
    }
    console.groupEnd();
    isRunning = false;
  }
}

export const screenshot = { captureAndCutScreenImage };
