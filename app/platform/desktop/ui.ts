/** The page's window, its icon in the tray, and what the desktop opens for it. */
import type { OpenExternalOptions } from "electron";
import type { Config } from "@/config";
import { remoteEvents } from "@/constants/remote-events";
import { debounce } from "@/utils/debounce";
import { closeProtocol, followCloseRequests } from "./close";
import { env } from "./env";
import { windowController } from "./window";

const { currentWindow, currentWebContents } = shellAPI;
const { windowName } = env;

const openExternal = (url: string, options?: OpenExternalOptions): Promise<void> =>
  shellAPI.shellOpenExternal(url, options);
const showItemInFolder = (path: string): Promise<void> => shellAPI.shellShowItemInFolder(path);
/** Answers why the file can't be opened, or an empty text. */
const openFileItem = (path: string): Promise<string> => shellAPI.shellOpenPath(path);

async function setBadgeLabel(text = ""): Promise<void> {
  if (env.isOSX) await shellAPI.dockSetBadge(text);
}

const setShowInTaskbar = (show: boolean): Promise<void> => currentWindow.setSkipTaskbar(!show);

type Attention = "normal" | "informational" | "critical" | "";
let bounce: number | undefined;

async function requestAttention(type: Attention = "normal"): Promise<number | undefined> {
  if (env.isOSX) {
    const running = bounce;
    bounce = undefined;
    if (running !== undefined) await shellAPI.dockCancelBounce(running);
    if (type && type !== "normal") bounce = await shellAPI.dockBounce(type);
  } else if (env.isWindowsOS) await currentWindow.flashFrame(type !== "");
  if (type === "critical") await currentWindow.show();
  return bounce;
}

const setTrayTooltip = (text: string): Promise<void> => tavoAPI.setTrayTooltip(windowName, text);
const setTrayTitle = (text: string): Promise<void> => tavoAPI.setTrayTitle(windowName, text);
const flashTrayIcon = (flash = true): Promise<void> => tavoAPI.flashTray(windowName, flash);
const setTrayToGray = (gray = true): Promise<void> => tavoAPI.setTrayToGray(windowName, gray);

/** Whether an icon in the tray would bring a hidden window back. */
const hasTray = (): Promise<boolean> => tavoAPI.hasTray(windowName);

/** Takes the window out of sight, but never out of reach. */
async function putWindowAway(): Promise<void> {
  if (await hasTray()) {
    await windowController.hideWindow();
    return;
  }
  // Only what stands on the desktop can be minimised.
  if (!windowController.isWindowVisible()) await currentWindow.show();
  await windowController.minimizeWindow();
}

/** Asks to close: the page may still be asked whether it agrees. */
const closeWindow = (): Promise<void> => tavoAPI.closeWindow(windowName, false);

/** By this argument the program knows that nobody started it. */
const LOGIN_ARGUMENTS = ["--open-at-login"];

const isOpenAtLogin = (): boolean =>
  shellAPI.getLoginItemSettings(env.isWindowsOS ? { args: LOGIN_ARGUMENTS } : undefined)
    .openAtLogin;

const quoteForScript = (text: string): string => `"${text.replace(/["\\]/g, "\\$&")}"`;

async function setOpenAtLogin(on: boolean): Promise<void> {
  await shellAPI.setLoginItemSettings({ openAtLogin: on, args: LOGIN_ARGUMENTS });
  if (on || !env.isOSX) return;
  // An entry that people dragged there themselves goes by the application's name.
  const item = `login item ${quoteForScript(await shellAPI.getName())}`;
  localAPI.spawn("osascript", ["-e", `tell application "System Events" to delete ${item}`]);
}

const isDarkMode = (): Promise<boolean> => shellAPI.getShouldUseDarkColors();

/** Below this the interface doesn't fit. */
const SMALLEST_SIZE = [748, 510] as const;

const getZoomFactor = (): number => Number(document.documentElement.style.zoom) || 1;

/** Zooms the page by its style, since the engine's own zoom is shared by all windows. */
async function setZoomFactor(factor = 1): Promise<void> {
  const [width, height] = SMALLEST_SIZE.map((size) => Math.max(size, Math.ceil(size * factor)));
  document.documentElement.style.zoom = String(factor || 1);
  await currentWebContents.zoomFactor(1);
  await growWindow(width ?? 0, height ?? 0);
}

async function growWindow(minWidth: number, minHeight: number): Promise<void> {
  await currentWindow.setMinimumSize(minWidth, minHeight);
  const [width, height] = currentWindow.getSize();
  if (width >= minWidth && height >= minHeight) return;
  await currentWindow.setSize(Math.max(width, minWidth), Math.max(height, minHeight));
}

const isFullscreen = (): boolean => currentWindow.isFullScreen();

async function setFullScreen(on: boolean): Promise<void> {
  if (on !== isFullscreen()) await currentWindow.setFullScreen(on);
}

const onLeaveFullscreen = (listener: () => unknown): void =>
  shellAPI.onWindowLeaveFullScreen(listener);

const showDarkMode = (dark: boolean): void => {
  document.body.classList.toggle("os-dark-mode", dark);
};

async function followDarkMode(): Promise<void> {
  showDarkMode(await isDarkMode());
  if (!env.isOSX) return;
  const change = remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION;
  shellAPI.ipc.on[change]((_event, dark) => showDarkMode(dark));
  await shellAPI.subscribeNotification();
}

/** Starts what a main window's page shares with the main process; once a page. */
async function initDesktopUI(config: Config): Promise<void> {
  followCloseRequests();
  // A window that was hidden to the tray had left the taskbar too.
  const returnToTaskbar = debounce(() => setShowInTaskbar(true).catch(console.warn), 100);
  windowController.onWindowRestore(returnToTaskbar);
  windowController.onWindowFocus(returnToTaskbar);
  shellAPI.onWindowShow(returnToTaskbar);
  if (env.entryName === "main") {
    tavoAPI
      .handleMainWinUIReady(windowName, { ...config, exts: null })
      .catch((error) => console.error("The window gets no icon in the tray.", error));
  }
  await followDarkMode();
}

export const ui = {
  ...windowController,
  ...closeProtocol,
  init: initDesktopUI,
  userDataPath: env.dataPath,
  appRoot: env.appRoot,
  currentWindowName: windowName,
  isFirstMainWindow: (): boolean => windowName === "main-1",
  openExternal,
  showItemInFolder,
  openFileItem,
  setBadgeLabel,
  setShowInTaskbar,
  requestAttention,
  setTrayTooltip,
  setTrayTitle,
  flashTrayIcon,
  setTrayToGray,
  hasTray,
  putWindowAway,
  closeWindow,
  /** Linux has no such setting that one could ask for. */
  ...(!env.isLinux && { isOpenAtLogin }),
  setOpenAtLogin,
  copySelectText: (): Promise<void> => currentWebContents.copy(),
  selectAllText: (): Promise<void> => currentWebContents.selectAll(),
  isDarkMode,
  getZoomFactor,
  setZoomFactor,
  isFullscreen,
  setFullScreen,
  onLeaveFullscreen,
};
