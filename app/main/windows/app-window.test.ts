import { EventEmitter } from "node:events";
import type { DidCreateWindowDetails, HandlerDetails, WindowOpenHandlerResponse } from "electron";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

/** Replaces the parts of Electron that a window uses. */
const toolkit = vi.hoisted(() => ({
  folder: "/opt/tavrix/app",
  lastId: 0,
  showMessageBox: vi.fn(),
  quit: vi.fn(),
}));

class FakePage extends EventEmitter {
  answerWindowRequest: (details: Partial<HandlerDetails>) => WindowOpenHandlerResponse = () =>
    expect.fail("no handler");
  sent: unknown[][] = [];
  send = (...message: unknown[]): void => void this.sent.push(message);
  setWindowOpenHandler = (handler: FakePage["answerWindowRequest"]): void => {
    this.answerWindowRequest = handler;
  };
}

class FakeWindow extends EventEmitter {
  readonly id = ++toolkit.lastId;
  readonly webContents = new FakePage();
  setOverlayIcon = vi.fn();
  isDestroyed = (): boolean => false;
  isMinimized = vi.fn(() => false);
  isVisible = (): boolean => true;
  close = (): void => void this.emit("close", { preventDefault: vi.fn() });
  loadURL = async (): Promise<void> => {};
  destroy = (): void => void this.emit("closed");
}

vi.mock("electron", () => ({
  app: { getAppPath: () => toolkit.folder, quit: toolkit.quit },
  BrowserWindow: FakeWindow,
  dialog: { showMessageBox: toolkit.showMessageBox },
}));

const { AppWindow } = await import("./app-window");
const { macQuit } = await import("@/main/platform");

const pageUrl = `file://${toolkit.folder}/index.html`;
const galleryUrl = `${pageUrl}?ENTRY=gallery&WIN_NAME=gallery__id__1`;

beforeEach(() => {
  vi.spyOn(console, "log").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function openWindow(options: ConstructorParameters<typeof AppWindow>[0] = {}) {
  const window = new AppWindow(options);
  const native = window.nativeWindow;
  if (!(native instanceof FakeWindow)) throw new Error("no fake window");
  return { window, native, page: native.webContents };
}

/** Simulates the creation of a child window that the open handler has allowed. */
function openChild(page: FakePage, url: string, options = {}): FakeWindow {
  const child = new FakeWindow();
  const details: Partial<DidCreateWindowDetails> = { url, options };
  page.emit("did-create-window", child, details);
  return child;
}

test("a child window belongs to its main window until it is closed", () => {
  const onChildClosed = vi.fn();
  const { window, native, page } = openWindow({ onChildClosed });
  const first = openChild(page, galleryUrl);
  const second = openChild(page, galleryUrl);
  openChild(page, pageUrl);
  expect(window.allChildWindows.map(({ name }) => name)).toEqual(["gallery__id__1"]);
  expect(window.getChildWindow("gallery__id__1")?.nativeWindow).toBe(second);
  expect(first.listenerCount("closed")).toBe(1);

  native.setOverlayIcon.mockClear();
  onChildClosed.mockClear();
  second.destroy();
  expect(window.allChildWindows).toEqual([]);
  expect(onChildClosed).toHaveBeenCalledOnce();
  expect(native.setOverlayIcon).toHaveBeenCalledWith(null, "");
});

test("the page of a child window has the same restrictions as that of its main window", () => {
  const { page } = openWindow();
  const child = openChild(page, galleryUrl).webContents;
  const url = "https://example.com/";
  expect(child.answerWindowRequest({ url, disposition: "foreground-tab" })).toEqual({
    action: "deny",
  });
  expect(page.sent).toContainEqual(["app.openUrl", url]);

  const navigate = (target: string): boolean => {
    const preventDefault = vi.fn();
    child.emit("will-navigate", { url: target, preventDefault });
    return preventDefault.mock.calls.length === 0;
  };
  expect([galleryUrl, url, pageUrl].map(navigate)).toEqual([true, false, false]);
});

test("a page can't choose the settings of the window that it opens", () => {
  const { page } = openWindow();
  const answer = page.answerWindowRequest({
    url: galleryUrl,
    disposition: "new-window",
    features: "width=900,nodeIntegration=true,contextIsolation=false,webPreferences=x",
  });
  expect(answer).toMatchObject({
    action: "allow",
    overrideBrowserWindowOptions: {
      width: 900,
      webPreferences: { nodeIntegration: false, contextIsolation: true },
    },
  });
});

test("a refused request to quit doesn't turn the next close into quitting", async () => {
  vi.useFakeTimers();
  const { window, native, page } = openWindow({ closeConfirm: true });
  toolkit.showMessageBox.mockResolvedValue({ response: 1 });
  native.close();
  window.close("quit");
  await vi.advanceTimersByTimeAsync(2000);
  native.close();
  expect(toolkit.showMessageBox).toHaveBeenCalledOnce();
  const asked = ["app.window.willClose", "close"];
  expect(page.sent).toEqual([asked, asked]);
});

test("on macOS, the program continues to quit after the page was notified", async () => {
  const { native, page } = openWindow({ closeConfirm: true });
  macQuit.isRequested = true;
  native.close();
  expect(page.sent).toEqual([["app.window.willClose", "close"]]);
  // During a close, Electron ignores it.
  expect(toolkit.quit).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(toolkit.quit).toHaveBeenCalledOnce());
  macQuit.isRequested = false;
  const preventDefault = vi.fn();
  native.emit("close", { preventDefault });
  expect(preventDefault).not.toHaveBeenCalled();
});

test("a double click on the close button asks once, and the tray menu can still quit", async () => {
  toolkit.showMessageBox.mockReset().mockReturnValue(new Promise(() => {}));
  const { window, native, page } = openWindow({ closeConfirm: true });
  native.close();
  void window.showMessageBox({ message: "Minimise or quit?" });
  native.close();
  expect(toolkit.showMessageBox).toHaveBeenCalledOnce();
  expect(page.sent).toEqual([["app.window.willClose", "close"]]);
  window.close("quit");
  expect(toolkit.showMessageBox).toHaveBeenCalledTimes(2);
});

test.each([
  ["a page that doesn't respond", false, 1],
  ["a window that is minimised instead", true, 0],
])("a double click on the close button of %s", async (_, isMinimized, questions) => {
  vi.useFakeTimers();
  toolkit.showMessageBox.mockReset().mockResolvedValue({ response: 1 });
  const { native } = openWindow({ closeConfirm: true });
  native.close();
  native.close();
  native.isMinimized.mockReturnValue(isMinimized);
  await vi.advanceTimersByTimeAsync(600);
  expect(toolkit.showMessageBox).toHaveBeenCalledTimes(questions);
});

test("the tray icon continues to flash in the same state, and shows the normal picture at the end", () => {
  vi.useFakeTimers();
  const shown: unknown[] = [];
  const tray = { setImage: (image: unknown) => shown.push(image), destroy: vi.fn() };
  const icons = { normalTray: "normal", blankTray: "blank", grayTray: "gray" };
  const { window } = openWindow({ trayBuilder: vi.fn().mockReturnValue({ tray, icons }) });
  window.flashTray();
  window.buildTray();
  window.flashTray();
  window.flashTray();
  vi.advanceTimersByTime(1200);
  window.flashTray(false);
  window.flashTray();
  vi.advanceTimersByTime(400);
  window.destroyTray();
  vi.advanceTimersByTime(4000);
  expect(shown).toEqual(["normal", "blank", "normal", "normal", "blank", "normal"]);
  expect(vi.getTimerCount()).toBe(0);
});
