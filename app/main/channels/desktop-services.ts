import { fileURLToPath } from "node:url";
import {
  app,
  BrowserWindow,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  Menu,
  nativeImage,
  nativeTheme,
  screen,
  session,
  shell,
  systemPreferences,
} from "electron";
import { desktopServiceChannels } from "@/constants/channels";
import { shortcutChannel } from "@/constants/remote-events";
import type { TavrixApp } from "@/main/application";
import { keepChatFilesApart } from "@/main/chat-files";
import { chooseExternalAction } from "@/main/external-address";
import { sendToHarness } from "@/main/perf/harness";
import { rememberLogin } from "@/main/session-cookie";
import { PERF } from "@/utils/perf";
import { nameWebSession } from "@/utils/web-session";
import { bindChannels } from "./bind";
import {
  readClipboardHTML,
  readClipboardImage,
  readImageMark,
  writeClipboard,
  writeClipboardImage,
} from "./clipboard";
import { toCaptureSource, toImageData } from "./images";
import { describeMenu } from "./menu-data";
import { registerShortcut, unregisterAllShortcuts, unregisterShortcut } from "./shortcuts";
import { subscribeToTheme } from "./theme-news";

function getDock(): Electron.Dock {
  if (!app.dock) throw new Error("This system has no dock.");
  return app.dock;
}

/** The system launches programs for many address schemes, so only harmless ones are passed on. */
async function openExternal(url: string, options?: Electron.OpenExternalOptions): Promise<void> {
  const action = chooseExternalAction(url, "application");
  if (action === "refuse") throw new Error("This kind of address can't be opened.");
  if (action === "showInFolder") shell.showItemInFolder(fileURLToPath(url));
  else await shell.openExternal(url, options);
}

/** Logs in the account's embedded pages, which have a session of their own. */
async function shareLogin(cookie: Electron.CookiesSetDetails): Promise<void> {
  if (!cookie.name?.startsWith("sid-")) return;
  const own = session.fromPartition(nameWebSession(cookie));
  keepChatFilesApart(own);
  await own.cookies.set(cookie);
  await own.cookies.set({ ...cookie, name: "sid" });
}

/** Registers the channels for desktop services, the caller's window and its page. */
export function bindDesktopServiceChannels(application: TavrixApp): void {
  bindChannels(application, desktopServiceChannels, {
    "app:getName": () => app.getName(),
    "app:hasFocus": () => BrowserWindow.getFocusedWindow() !== null,
    "app:setLoginItemSettings": (_page, settings) => app.setLoginItemSettings(settings),
    "app:dockSetBadge": (_page, text) => getDock().setBadge(text),
    "app:dockBounce": (_page, type) => getDock().bounce(type),
    "app:dockCancelBounce": (_page, id) => getDock().cancelBounce(id),
    "app:getLoginItemSettings": (_page, options) => app.getLoginItemSettings(options),
    "app:getLocale": () => app.getLocale(),
    "app:getPath": (_page, name) => app.getPath(name),
    "app:getAppPath": () => app.getAppPath(),

    "Menu:buildFromTemplate": (_page, template) => describeMenu(Menu.buildFromTemplate(template)),
    "dialog:showSaveDialog": ({ nativeWindow }, options) =>
      nativeWindow ? dialog.showSaveDialog(nativeWindow, options) : dialog.showSaveDialog(options),
    "dialog:showOpenDialog": ({ nativeWindow }, options) =>
      nativeWindow ? dialog.showOpenDialog(nativeWindow, options) : dialog.showOpenDialog(options),
    "dialog:showMessageBox": ({ window }, options) =>
      window ? window.showMessageBox(options) : dialog.showMessageBox(options),

    "systemPreferences:getUserDefault": (_page, key, type) =>
      systemPreferences.getUserDefault(key, type),
    "systemPreferences:getMediaAccessStatus": (_page, mediaType) =>
      systemPreferences.getMediaAccessStatus(mediaType),
    "systemPreferences:subscribeNotification": ({ contents }) => subscribeToTheme(contents),
    "nativeTheme:getShouldUseDarkColors": () => nativeTheme.shouldUseDarkColors,
    "screen:getAllDisplays": () => screen.getAllDisplays(),
    "desktopCapturer:getSources": async (_page, options) => {
      const sources = await desktopCapturer.getSources(options);
      return sources.map((source) => toCaptureSource(source, toImageData));
    },
    "jitsi-screen-sharing-get-sources": async (_page, options) => {
      const sources = await desktopCapturer.getSources(options);
      return sources.map((source) =>
        toCaptureSource(source, (image) => ({ dataUrl: image.toDataURL() })),
      );
    },

    "cookies:get": (_page, filter) => session.defaultSession.cookies.get(filter),
    "cookies:set": async ({ contents }, details) => {
      await session.defaultSession.cookies.set(details);
      rememberLogin(application, contents, details);
      await shareLogin(details);
    },
    "cookies:remove": (_page, url, name) => session.defaultSession.cookies.remove(url, name),

    "shell:openExternal": (_page, url, options) => openExternal(url, options),
    "shell:openPath": (_page, path) => shell.openPath(path),
    "shell:showItemInFolder": (_page, path) => shell.showItemInFolder(path),

    "globalShortcut:register": ({ contents }, name, accelerator) =>
      registerShortcut(contents, accelerator, () =>
        application.findWindowOfPage(contents)?.sendToRenderer(shortcutChannel(name)),
      ),
    "globalShortcut:unregister": ({ contents }, accelerator) =>
      unregisterShortcut(contents, accelerator),
    "globalShortcut:isRegistered": (_page, accelerator) => globalShortcut.isRegistered(accelerator),
    "globalShortcut:unregisterAll": () => unregisterAllShortcuts(),

    "currentWindow:openDevTools": ({ window }) => window?.openDevTools({ mode: "bottom" }),
    "currentWindow:close": ({ window }) => window?.close(),
    "currentWindow:destroy": ({ window }) => window?.closeAndDestroy(),
    "currentWindow:reload": ({ nativeWindow }) => nativeWindow?.reload(),
    "currentWindow:minimize": ({ nativeWindow }) => nativeWindow?.minimize(),
    "currentWindow:maximize": ({ nativeWindow }) => nativeWindow?.maximize(),
    "currentWindow:unmaximize": ({ nativeWindow }) => nativeWindow?.unmaximize(),
    "currentWindow:restore": ({ nativeWindow }) => nativeWindow?.restore(),
    "currentWindow:hide": ({ nativeWindow }) => nativeWindow?.hide(),
    "currentWindow:show": ({ nativeWindow }) => nativeWindow?.show(),
    "currentWindow:focus": ({ nativeWindow }) => nativeWindow?.focus(),
    "currentWindow:setTitle": ({ nativeWindow }, title) => nativeWindow?.setTitle(title),
    "currentWindow:setSkipTaskbar": ({ nativeWindow }, skip) => nativeWindow?.setSkipTaskbar(skip),
    "currentWindow:flashFrame": ({ nativeWindow }, flash) => nativeWindow?.flashFrame(flash),
    "currentWindow:setMinimumSize": ({ nativeWindow }, width, height) =>
      nativeWindow?.setMinimumSize(width, height),
    "currentWindow:setSize": ({ nativeWindow }, width, height) =>
      nativeWindow?.setSize(width, height),
    "currentWindow:setFullScreen": ({ nativeWindow }, on) => nativeWindow?.setFullScreen(on),
    "currentWindow:setVibrancy": ({ nativeWindow }, type) => nativeWindow?.setVibrancy(type),
    "currentWindow:moveAbove": ({ nativeWindow }, mediaSourceId) =>
      nativeWindow?.moveAbove(mediaSourceId),
    "currentWindow:isFocused": ({ nativeWindow }) => nativeWindow?.isFocused() ?? false,
    "currentWindow:isMaximized": ({ nativeWindow }) => nativeWindow?.isMaximized() ?? false,
    "currentWindow:isMinimized": ({ nativeWindow }) => nativeWindow?.isMinimized() ?? false,
    "currentWindow:isVisible": ({ nativeWindow }) => nativeWindow?.isVisible() ?? false,
    "currentWindow:isFullScreen": ({ nativeWindow }) => nativeWindow?.isFullScreen() ?? false,
    "currentWindow:getSize": ({ nativeWindow }) => {
      const [width = 0, height = 0] = nativeWindow?.getSize() ?? [];
      return [width, height];
    },
    "currentWindow:getMediaSourceId": ({ nativeWindow }) => nativeWindow?.getMediaSourceId() ?? "",

    "currentWebContents:copy": ({ nativeWindow }) => nativeWindow?.webContents.copy(),
    "currentWebContents:selectAll": ({ nativeWindow }) => nativeWindow?.webContents.selectAll(),
    "currentWebContents:zoomFactor": ({ nativeWindow }, factor) =>
      nativeWindow?.webContents.setZoomFactor(factor),

    "clipboard:readText": () => clipboard.readText(),
    "clipboard:writeText": (_page, text) => clipboard.writeText(text),
    "clipboard:readHTML": () => readClipboardHTML(),
    "clipboard:writeHTML": (_page, html) => writeClipboard({ html }),
    "clipboard:write": (_page, formats) => writeClipboard(formats),
    "clipboard:readImage": async () => toImageData(await readClipboardImage()),
    "clipboard:readImageMark": () => readImageMark(),
    "clipboard:findImageMark": () => readImageMark(),
    "clipboard:writeImage": (_page, png) =>
      writeClipboardImage(nativeImage.createFromBuffer(Buffer.from(png))),
    "clipboard:writeImageFromDataURL": (_page, dataUrl) =>
      writeClipboardImage(nativeImage.createFromDataURL(dataUrl)),
    "clipboard:writeImageFromPath": (_page, path) =>
      writeClipboardImage(nativeImage.createFromPath(path)),
    "nativeImage:createFromDataURL": (_page, dataUrl) =>
      toImageData(nativeImage.createFromDataURL(dataUrl)),
    "nativeImage:createFromPath": (_page, path) => toImageData(nativeImage.createFromPath(path)),

    perf_message: (_page, message) => {
      if (PERF) sendToHarness(message);
    },
  });
}
