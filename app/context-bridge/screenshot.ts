/** The bridge of the screenshot overlay, which gets only these functions. */
import { contextBridge } from "electron";
import { publishInPage, toBorder } from "./border";
import { asks, tells } from "./channels";

const screenshotAPI = {
  /** Pictures of all displays, scaled down to a maximum size. */
  getScreens: asks("screenshot:getScreens"),
  getDisplays: asks("screenshot:getDisplays"),
  copyImage: asks("screenshot:copyImage"),
  moveToTop: tells("screenshot:moveToTop"),
  sendScreenshot: tells("sendScreenshot"),
};
export type ScreenshotAPI = typeof screenshotAPI;

contextBridge.executeInMainWorld({ func: publishInPage, args: [toBorder({ screenshotAPI })] });
