import { nativeImage } from "electron";
import { screenshotChannels } from "@/constants/channels";
import type { TavrixApp } from "@/main/application";
import { raiseOverlay } from "@/main/screenshot/overlay-window";
import { bindChannels } from "./bind";
import { writeClipboardImage } from "./clipboard";

export function bindScreenshotChannels(application: TavrixApp): void {
  const { screenCapture } = application;
  bindChannels(application, screenshotChannels, {
    "tavo:takeScreenshot": (_page, mode) => screenCapture.takeScreenshot(mode),
    "screenshot:getScreens": ({ contents }, size) => screenCapture.getScreens(contents, size),
    "screenshot:getDisplays": () =>
      screenCapture.displays.map(({ id, size, scaleFactor }) => ({
        id: String(id),
        ...size,
        scaleFactor,
      })),
    "screenshot:copyImage": (_page, png) =>
      writeClipboardImage(nativeImage.createFromBuffer(Buffer.from(png))),
    "screenshot:moveToTop": ({ nativeWindow }) => {
      if (nativeWindow) raiseOverlay(nativeWindow);
    },
    sendScreenshot: (_page, image) => screenCapture.finish(image ?? null),
  });
}
