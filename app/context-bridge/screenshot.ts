/** The screenshot overlay's own narrow bridge: its page can do this, and nothing else. */
import { contextBridge } from "electron";
import { publishInPage, toBorder } from "./border";
import { asks, tells } from "./channels";

const screenshotAPI = {
  /** What each display shows, no larger than a size. */
  getScreens: asks("screenshot:getScreens"),
  getDisplays: asks("screenshot:getDisplays"),
  copyImage: asks("screenshot:copyImage"),
  moveToTop: tells("screenshot:moveToTop"),
  sendScreenshot: tells("sendScreenshot"),
};
export type ScreenshotAPI = typeof screenshotAPI;

contextBridge.executeInMainWorld({ func: publishInPage, args: [toBorder({ screenshotAPI })] });
