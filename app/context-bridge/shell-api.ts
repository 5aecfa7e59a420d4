/** Desktop services for pages. Most members call one channel of the channel table. */
import { type SourcesOptions, webUtils } from "electron";
import { remoteEvents, shortcutChannel, WINDOW_EVENT } from "@/constants/remote-events";
import {
  asks,
  asksNow,
  type PushEvent,
  subscribe,
  subscribes,
  tells,
  unsubscribe,
} from "./channels";
import { facts } from "./facts";
import { type PageImage, pageImage } from "./images";

type ShortcutListener = (event: PushEvent) => void;

/** The latest listener of each shortcut name. */
const shortcutListeners = new Map<string, ShortcutListener>();

const registerShortcut = asks("globalShortcut:register");
const unregisterShortcut = asks("globalShortcut:unregister");
const unregisterAllShortcuts = asks("globalShortcut:unregisterAll");
const getSources = asks("desktopCapturer:getSources");
const getPath = asksNow("app:getPath");
const readImage = asksNow("clipboard:readImage");
const imageFromDataURL = asksNow("nativeImage:createFromDataURL");
const imageFromPath = asksNow("nativeImage:createFromPath");

export const shellAPI = {
  getName: asks("app:getName"),
  /** Whether a window of this program has the focus. */
  hasFocus: asks("app:hasFocus"),
  getLocale: () => facts.locale,
  getPath: (...[name]: Parameters<typeof getPath>): string => facts.paths[name] ?? getPath(name),
  getAppPath: () => facts.appPath,
  getLoginItemSettings: asksNow("app:getLoginItemSettings"),
  setLoginItemSettings: asks("app:setLoginItemSettings"),
  dockSetBadge: asks("app:dockSetBadge"),
  dockBounce: asks("app:dockBounce"),
  dockCancelBounce: asks("app:dockCancelBounce"),

  getUserDefault: asks("systemPreferences:getUserDefault"),
  getMediaAccessStatus: asks("systemPreferences:getMediaAccessStatus"),
  subscribeNotification: asks("systemPreferences:subscribeNotification"),
  getShouldUseDarkColors: asks("nativeTheme:getShouldUseDarkColors"),
  getAllDisplays: asks("screen:getAllDisplays"),

  /** The path of a chosen, dropped or pasted file; empty for files that aren't on the disk. */
  getPathForFile: (file: File): string => webUtils.getPathForFile(file),
  showSaveDialog: asks("dialog:showSaveDialog"),
  showOpenDialog: asks("dialog:showOpenDialog"),
  showMessageBox: asks("dialog:showMessageBox"),
  menuBuildFromTemplate: asks("Menu:buildFromTemplate"),

  shellOpenExternal: asks("shell:openExternal"),
  shellOpenPath: asks("shell:openPath"),
  shellShowItemInFolder: asks("shell:showItemInFolder"),

  cookiesGet: asks("cookies:get"),
  cookiesSet: asks("cookies:set"),
  cookiesRemove: asks("cookies:remove"),

  async desktopCapturerGetSources(options: SourcesOptions) {
    const sources = await getSources(options);
    return sources.map((source) => ({
      ...source,
      thumbnail: pageImage(source.thumbnail),
      appIcon: source.appIcon && pageImage(source.appIcon),
    }));
  },

  currentWindow: {
    close: asks("currentWindow:close"),
    destroy: asks("currentWindow:destroy"),
    reload: asks("currentWindow:reload"),
    minimize: asks("currentWindow:minimize"),
    maximize: asks("currentWindow:maximize"),
    unmaximize: asks("currentWindow:unmaximize"),
    restore: asks("currentWindow:restore"),
    hide: asks("currentWindow:hide"),
    show: asks("currentWindow:show"),
    focus: asks("currentWindow:focus"),
    setTitle: asks("currentWindow:setTitle"),
    setSkipTaskbar: asks("currentWindow:setSkipTaskbar"),
    flashFrame: asks("currentWindow:flashFrame"),
    setMinimumSize: asks("currentWindow:setMinimumSize"),
    setSize: asks("currentWindow:setSize"),
    setFullScreen: asks("currentWindow:setFullScreen"),
    setVibrancy: asks("currentWindow:setVibrancy"),
    moveAbove: asks("currentWindow:moveAbove"),
    openDevTools: asks("currentWindow:openDevTools"),
    isFocused: asksNow("currentWindow:isFocused"),
    isMaximized: asksNow("currentWindow:isMaximized"),
    isMinimized: asksNow("currentWindow:isMinimized"),
    isVisible: asksNow("currentWindow:isVisible"),
    isFullScreen: asksNow("currentWindow:isFullScreen"),
    getSize: asksNow("currentWindow:getSize"),
    getMediaSourceId: asksNow("currentWindow:getMediaSourceId"),
  },

  currentWebContents: {
    copy: asks("currentWebContents:copy"),
    selectAll: asks("currentWebContents:selectAll"),
    zoomFactor: asks("currentWebContents:zoomFactor"),
  },

  ipc: {
    send: {
      [remoteEvents.PERF_MESSAGE]: tells(remoteEvents.PERF_MESSAGE),
    },
    on: {
      [remoteEvents.EVENT_CHILD_WINDOW_CLOSED]: subscribes(remoteEvents.EVENT_CHILD_WINDOW_CLOSED),
      [remoteEvents.EVENT_APP_LANG_CHANGE]: subscribes(remoteEvents.EVENT_APP_LANG_CHANGE),
      [remoteEvents.EVENT_WINDOW_WILL_CLOSE]: subscribes(remoteEvents.EVENT_WINDOW_WILL_CLOSE),
      [remoteEvents.EVENT_APP_OPEN_URL]: subscribes(remoteEvents.EVENT_APP_OPEN_URL),
      [remoteEvents.REQUEST_OPEN_FROM_TRAY]: subscribes(remoteEvents.REQUEST_OPEN_FROM_TRAY),
      [remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION]: subscribes(
        remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION,
      ),
      [remoteEvents.WEBVIEW_NEW_WINDOW]: subscribes(remoteEvents.WEBVIEW_NEW_WINDOW),
      [remoteEvents.PERF_MESSAGE]: subscribes(remoteEvents.PERF_MESSAGE),
    },
  },
  onWindowFocus: subscribes(WINDOW_EVENT.FOCUS),
  onWindowBlur: subscribes(WINDOW_EVENT.BLUR),
  onWindowMinimize: subscribes(WINDOW_EVENT.MINIMIZE),
  onWindowMaximize: subscribes(WINDOW_EVENT.MAXIMIZE),
  onWindowUnmaximize: subscribes(WINDOW_EVENT.UNMAXIMIZE),
  onWindowShow: subscribes(WINDOW_EVENT.SHOW),
  onWindowHide: subscribes(WINDOW_EVENT.HIDE),
  onWindowRestore: subscribes(WINDOW_EVENT.RESTORE),
  onWindowLeaveFullScreen: subscribes(WINDOW_EVENT.LEAVE_FULL_SCREEN),
  ipcOff: unsubscribe,

  /** Returns whether the system accepted the accelerator. */
  globalShortcutRegister(
    name: string,
    accelerator: string,
    listener: ShortcutListener,
  ): Promise<boolean> {
    subscribe(shortcutChannel(name), listener);
    shortcutListeners.set(name, listener);
    return registerShortcut(name, accelerator);
  },
  globalShortcutUnregister(name: string, accelerator: string): Promise<void> {
    const listener = shortcutListeners.get(name);
    if (listener) unsubscribe(shortcutChannel(name), listener);
    return unregisterShortcut(accelerator);
  },
  /** Releases the shortcuts of all windows, but removes only this page's listeners. */
  globalShortcutUnregisterAll(): Promise<void> {
    for (const [name, listener] of shortcutListeners) unsubscribe(shortcutChannel(name), listener);
    return unregisterAllShortcuts();
  },
  globalShortcutIsRegistered: asks("globalShortcut:isRegistered"),

  clipboardReadText: asksNow("clipboard:readText"),
  clipboardWriteText: asksNow("clipboard:writeText"),
  clipboardReadHTML: asksNow("clipboard:readHTML"),
  clipboardWriteHTML: asksNow("clipboard:writeHTML"),
  clipboardWrite: asksNow("clipboard:write"),
  clipboardReadImage: (): PageImage => pageImage(readImage()),
  clipboardReadImageMark: asksNow("clipboard:readImageMark"),
  clipboardFindImageMark: asks("clipboard:findImageMark"),
  clipboardWriteImage: asks("clipboard:writeImage"),
  clipboardWriteImageFromDataURL: asksNow("clipboard:writeImageFromDataURL"),
  clipboardWriteImageFromPath: asksNow("clipboard:writeImageFromPath"),
  nativeImageCreateFromDataURL: (dataUrl: string): PageImage =>
    pageImage(imageFromDataURL(dataUrl)),
  nativeImageCreateFromPath: (path: string): PageImage => pageImage(imageFromPath(path)),
};
