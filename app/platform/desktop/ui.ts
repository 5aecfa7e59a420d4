/** Window, tray icon and other desktop services of the page. */
import type { OpenExternalOptions } from "electron";
import type { Config } from "@/config";
import { remoteEvents } from "@/constants/remote-events";
import { debounce } from "@/utils/debounce";
import { zoomWindowSize } from "@/utils/page-zoom";
import { closeProtocol, followCloseRequests } from "./close";
import { env } from "./env";
import { followDialogs, isOtherProgramFocused } from "./own-dialog";
import { windowController } from "./window";

const { currentWindow, currentWebContents } = shellAPI;
const { windowName } = env;

const openExternal = (url: string, options?: OpenExternalOptions): Promise<void> =>
  shellAPI.shellOpenExternal(url, options);
const showItemInFolder = (path: string): Promise<void> => shellAPI.shellShowItemInFolder(path);
/** Returns an error message, or an empty text on success. */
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
  // Another window of this client may be in use, for example after logging in there with this account.
  if (type === "critical" && (await isOtherProgramFocused())) await currentWindow.show();
  return bounce;
}

const setTrayTooltip = (text: string): Promise<void> => tavoAPI.setTrayTooltip(windowName, text);
const setTrayTitle = (text: string): Promise<void> => tavoAPI.setTrayTitle(windowName, text);
const flashTrayIcon = (flash = true): Promise<void> => tavoAPI.flashTray(windowName, flash);
const setTrayToGray = (gray = true): Promise<void> => tavoAPI.setTrayToGray(windowName, gray);

/** Whether the window has a tray icon that can restore it. */
const hasTray = (): Promise<boolean> => tavoAPI.hasTray(windowName);

/** Hides the window to the tray, or minimises it if there is no tray icon. */
async function putWindowAway(): Promise<void> {
  if (await hasTray()) {
    await windowController.hideWindow();
    return;
  }
  // A hidden window can't be minimised.
  if (!windowController.isWindowVisible()) await currentWindow.show();
  await windowController.minimizeWindow();
}

/** Requests a close, which the page can still refuse. */
const closeWindow = (): Promise<void> => tavoAPI.closeWindow(windowName, false);

/** Tells the program that it was started automatically at login. */
const LOGIN_ARGUMENTS = ["--open-at-login"];

const isOpenAtLogin = (): boolean =>
  shellAPI.getLoginItemSettings(env.isWindowsOS ? { args: LOGIN_ARGUMENTS } : undefined)
    .openAtLogin;

const quoteForScript = (text: string): string => `"${text.replace(/["\\]/g, "\\$&")}"`;

async function setOpenAtLogin(on: boolean): Promise<void> {
  await shellAPI.setLoginItemSettings({ openAtLogin: on, args: LOGIN_ARGUMENTS });
  if (on || !env.isOSX) return;
  // Also removes an entry that the user created, which has the application's name.
  const item = `login item ${quoteForScript(await shellAPI.getName())}`;
  localAPI.spawn("osascript", ["-e", `tell application "System Events" to delete ${item}`]);
}

const isDarkMode = (): Promise<boolean> => shellAPI.getShouldUseDarkColors();

/** Minimum window size for the interface. */
const SMALLEST_SIZE = [748, 510] as const;

const getZoomFactor = (): number => Number(document.documentElement.style.zoom) || 1;

/** Zooms with CSS, because the engine's own zoom applies to all windows. */
async function setZoomFactor(factor = 1): Promise<void> {
  // On a small screen, a larger window would lose its buttons and the send box beyond the edge.
  const room = [screen.availWidth, screen.availHeight];
  const [width, height] = SMALLEST_SIZE.map((size, side) =>
    zoomWindowSize(size, room[side] ?? size, factor),
  );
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
  if (!env.isOSX) {
    const system = matchMedia("(prefers-color-scheme: dark)");
    system.addEventListener("change", ({ matches }) => showDarkMode(matches));
    return;
  }
  const change = remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION;
  shellAPI.ipc.on[change]((_event, dark) => showDarkMode(dark));
  await shellAPI.subscribeNotification();
}

/** Connects a main window's page to the main process. Called once per page. */
async function initDesktopUI(config: Config): Promise<void> {
  followCloseRequests();
  followDialogs();
  // Hiding a window to the tray also removes it from the taskbar.
  const returnToTaskbar = debounce(() => setShowInTaskbar(true).catch(console.warn), 100);
  windowController.onWindowRestore(returnToTaskbar);
  windowController.onWindowFocus(returnToTaskbar);
  shellAPI.onWindowShow(returnToTaskbar);
  if (env.entryName === "main") {
    tavoAPI
      .handleMainWinUIReady(windowName, { ...config, exts: null })
      .catch((error) => console.error("The tray icon could not be created.", error));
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
  isOtherProgramFocused,
  closeWindow,
  /** Not available on Linux. */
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
