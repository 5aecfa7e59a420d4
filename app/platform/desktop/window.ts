/** This page's own window. Questions about its state are answered at once. */
import { WINDOW_EVENT } from "@/constants/remote-events";
import { env } from "./env";

const { currentWindow } = shellAPI;

type Listener = () => unknown;

const hideWindow = (): Promise<void> => currentWindow.hide();
const focusWindow = (): Promise<void> => currentWindow.focus();
const restoreWindow = (): Promise<void> => currentWindow.restore();
const minimizeWindow = (): Promise<void> => currentWindow.minimize();
const reloadWindow = (): Promise<void> => currentWindow.reload();
const setWindowTitle = (title: string): Promise<void> => currentWindow.setTitle(title);

const isWindowMaximized = (): boolean => currentWindow.isMaximized();
const isWindowFocus = (): boolean => currentWindow.isFocused();
const isWindowVisible = (): boolean => currentWindow.isVisible();
/** Whether the window stands on the desktop, be it behind others. */
const isWindowOpen = (): boolean => !currentWindow.isMinimized() && currentWindow.isVisible();
const isWindowOpenAndFocus = (): boolean => currentWindow.isFocused() && isWindowOpen();

async function showAndFocusWindow(): Promise<void> {
  if (currentWindow.isMinimized()) {
    await restoreWindow();
    await focusWindow();
  } else if (isWindowVisible()) await focusWindow();
  else await currentWindow.show();
}

const toggleWindowMaximized = (maximize = !isWindowMaximized()): Promise<void> =>
  maximize ? currentWindow.maximize() : currentWindow.unmaximize();

const onWindowFocus = (listener: Listener): void => shellAPI.onWindowFocus(listener);
const onWindowBlur = (listener: Listener): void => shellAPI.onWindowBlur(listener);
const onWindowMinimize = (listener: Listener): void => shellAPI.onWindowMinimize(listener);
const onWindowRestore = (listener: Listener): void => shellAPI.onWindowRestore(listener);

function onWindowMaximizedChanged(listener: Listener): void {
  shellAPI.onWindowMaximize(listener);
  shellAPI.onWindowUnmaximize(listener);
}

function offWindowMaximizedChanged(listener: Listener): void {
  shellAPI.ipcOff(WINDOW_EVENT.MAXIMIZE, listener);
  shellAPI.ipcOff(WINDOW_EVENT.UNMAXIMIZE, listener);
}

/** On macOS people choose what a double click on a title bar does; elsewhere the system does it. */
async function handleTitlebarDblClick(): Promise<void> {
  if (!env.isOSX) return;
  const action = await shellAPI.getUserDefault("AppleActionOnDoubleClick", "string");
  if (action === "Minimize") await minimizeWindow();
  else if (action === "Maximize") await toggleWindowMaximized();
}

/** What a title bar drawn by the page needs. */
const getWindowStateController = () => ({
  /** macOS draws its own buttons. */
  showWindowControls: !env.isOSX,
  closeWindow: () => currentWindow.close(),
  toggleWindowMaximized,
  minimizeWindow,
  isWindowMaximized,
  onWindowMaximizedChanged,
  offWindowMaximizedChanged,
  handleTitlebarDblClick,
});

export const windowController = {
  hideWindow,
  focusWindow,
  restoreWindow,
  minimizeWindow,
  reloadWindow,
  showAndFocusWindow,
  toggleWindowMaximized,
  isWindowMaximized,
  isWindowFocus,
  isWindowVisible,
  isWindowOpen,
  isWindowOpenAndFocus,
  onWindowFocus,
  onWindowBlur,
  onWindowMinimize,
  onWindowRestore,
  onWindowMaximizedChanged,
  offWindowMaximizedChanged,
  setWindowTitle,
  handleTitlebarDblClick,
  getWindowStateController,
};
