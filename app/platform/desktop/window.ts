/** Controls this page's own window. State is read synchronously. */
import { WINDOW_EVENT } from "@/constants/remote-events";
import type { Stop } from "@/core/events";
import { env } from "./env";

const { currentWindow } = shellAPI;

type Listener = () => unknown;
type WindowEvent = (typeof WINDOW_EVENT)[keyof typeof WINDOW_EVENT];

/** Cached window states, until the next window event. */
const answers = new Map<() => boolean, boolean>();
const forgetAnswers = (): void => answers.clear();

let isFollowing = false;

function followWindow(): void {
  if (isFollowing) return;
  isFollowing = true;
  for (const follow of [
    shellAPI.onWindowFocus,
    shellAPI.onWindowBlur,
    shellAPI.onWindowMinimize,
    shellAPI.onWindowRestore,
    shellAPI.onWindowShow,
    shellAPI.onWindowHide,
  ]) {
    follow(forgetAnswers);
  }
}

/**
 * Caches an answer, because synchronous calls block the page and every new message needs the state.
 */
const askOnce = (question: () => boolean) => (): boolean => {
  followWindow();
  const answer = answers.get(question) ?? question();
  answers.set(question, answer);
  return answer;
};

/** Clears the cache at once: the event for the change can arrive later. */
const changing = (change: () => Promise<void>) => async (): Promise<void> => {
  await change();
  forgetAnswers();
};

const hideWindow = changing(() => currentWindow.hide());
const focusWindow = changing(() => currentWindow.focus());
const restoreWindow = changing(() => currentWindow.restore());
const minimizeWindow = changing(() => currentWindow.minimize());
const reloadWindow = (): Promise<void> => currentWindow.reload();
const setWindowTitle = (title: string): Promise<void> => currentWindow.setTitle(title);

const isWindowMaximized = (): boolean => currentWindow.isMaximized();
const isWindowFocus = askOnce(() => currentWindow.isFocused());
const isWindowVisible = (): boolean => currentWindow.isVisible();
/** Whether the window is visible and not minimised. Other windows may cover it. */
const isWindowOpen = askOnce(() => !currentWindow.isMinimized() && currentWindow.isVisible());
const isWindowOpenAndFocus = (): boolean => isWindowFocus() && isWindowOpen();

async function showAndFocusWindow(): Promise<void> {
  if (currentWindow.isMinimized()) {
    await restoreWindow();
    await focusWindow();
  } else if (isWindowVisible()) await focusWindow();
  else await currentWindow.show();
}

const toggleWindowMaximized = (maximize = !isWindowMaximized()): Promise<void> =>
  maximize ? currentWindow.maximize() : currentWindow.unmaximize();

/** The page's function that subscribes a listener to this event of the window. */
const follows =
  (event: WindowEvent, subscribe: (listener: Listener) => void) =>
  (listener: Listener): Stop => {
    subscribe(listener);
    return () => shellAPI.ipcOff(event, listener);
  };

const onWindowFocus = follows(WINDOW_EVENT.FOCUS, shellAPI.onWindowFocus);
const onWindowBlur = follows(WINDOW_EVENT.BLUR, shellAPI.onWindowBlur);
const onWindowMinimize = follows(WINDOW_EVENT.MINIMIZE, shellAPI.onWindowMinimize);
const onWindowRestore = follows(WINDOW_EVENT.RESTORE, shellAPI.onWindowRestore);

function onWindowMaximizedChanged(listener: Listener): void {
  shellAPI.onWindowMaximize(listener);
  shellAPI.onWindowUnmaximize(listener);
}

function offWindowMaximizedChanged(listener: Listener): void {
  shellAPI.ipcOff(WINDOW_EVENT.MAXIMIZE, listener);
  shellAPI.ipcOff(WINDOW_EVENT.UNMAXIMIZE, listener);
}

/**
 * On macOS the user's settings define the action. On other systems the window manager handles it.
 */
async function handleTitlebarDblClick(): Promise<void> {
  if (!env.isOSX) return;
  const action = await shellAPI.getUserDefault("AppleActionOnDoubleClick", "string");
  if (action === "Minimize") await minimizeWindow();
  else if (action === "Maximize") await toggleWindowMaximized();
}

/** Functions for a title bar that the page draws. */
const getWindowStateController = () => ({
  /** macOS draws the window buttons itself. */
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
