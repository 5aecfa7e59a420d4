/** Lets people cut a piece out of what is on their screen. It lies on the clipboard then. */
import { delay } from "@/utils/delay";

export interface Screenshot {
  /** A data address. */
  readonly base64: string;
  readonly width?: number;
  readonly height?: number;
  readonly type?: "image/png";
}

/** Until what lay below a window has drawn itself again, and the desktop's own fading has ended. */
const REDRAW_TIME = 200;

let isRunning = false;

/** The window that this one lies on, by its capture source; sources come from the topmost down. */
async function findWindowBelow(): Promise<string | undefined> {
  const sources = await shellAPI.desktopCapturerGetSources({
    types: ["window"],
    thumbnailSize: { width: 0, height: 0 },
  });
  const own = shellAPI.currentWindow.getMediaSourceId();
  return sources[sources.findIndex(({ id }) => id === own) + 1]?.id;
}

/** A picture that was on the clipboard before is none: the person has cancelled. */
async function take(): Promise<Screenshot | null> {
  // Nobody is quick enough to finish before the clipboard has been looked at.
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
    // The covers aren't there yet, and don't have to wait for this. Without it the window stays on top.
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
