import { productChannels } from "@/constants/channels";
import type { TavrixApp } from "@/main/application";
import { AppChildWindow } from "@/main/windows/child-window";
import { bindChannels } from "./bind";

/** Registers the channels that are specific to this application. */
export function bindProductChannels(application: TavrixApp): void {
  bindChannels(application, productChannels, {
    "tavo:quit": (_page, task) => {
      // Deferred, so that the page receives the reply before its window closes.
      setImmediate(() => application.quit(task));
    },
    "tavo:changeLang": (_page, windowName, language, entries) =>
      application.changeLang(windowName, language, entries),
    "tavo:setTrayTooltip": (_page, windowName, text) =>
      application.getAppWindow(windowName)?.setTrayTooltip(text),
    "tavo:setTrayTitle": (_page, windowName, text) =>
      application.getAppWindow(windowName)?.setTrayTitle(text),
    "tavo:flashTray": (_page, windowName, on) =>
      application.getAppWindow(windowName)?.flashTray(on),
    "tavo:setTrayToGray": (_page, windowName, gray) =>
      application.getAppWindow(windowName)?.setTrayToGray(gray),
    "tavo:hasTray": (_page, windowName) => application.getAppWindow(windowName)?.isInTray ?? false,
    "tavo:closeWindow": ({ window, nativeWindow }, windowName, destroy) => {
      const owner =
        window instanceof AppChildWindow
          ? application.getAppWindow(window.parentWinName)?.nativeWindow
          : nativeWindow;
      if (owner) application.closeWindow(owner, windowName, destroy);
    },
    "tavo:handleMainWinUIReady": (_page, windowName, config) =>
      application.handleMainWinUIReady(windowName, config),
  });
}
