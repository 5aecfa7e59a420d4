/** This page's own window. Questions about its state are answered at once. */
import { WINDOW_EVENT } from "@/constants/remote-events";
import { env } from "./env";

const { currentWindow } = shellAPI;

type Listener = () => unknown;

/** What the main process has said of the window, for as long as that holds. */
const answers = new Map<() => boolean, boolean>();
const forgetAnswers = (): void => answers.clear();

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

/** The page stands still while it asks, and each message that comes wants to know: once a change is enough. */
const askOnce = (question: () => boolean) => (): boolean => {
  const answer = answers.get(question) ?? question();
  answers.set(question, answer);
  return answer;
};

/** The change may be there before its event. */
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
/** Whether the window stands on the desktop, be it behind others. */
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
