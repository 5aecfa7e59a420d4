/**
 * The `BrowserWindow` class: an application window of the browser, placed and shown through the X
 * server.
 */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import { app } from "./app";
import { createCancellableEvent } from "./cancellable-event";
import type { Calls } from "./electron-types";
import { engine, type NewPage } from "./engine/engine";
import { expectedPages } from "./expected-pages";
import { findXWindow } from "./find-window";
import { toFileUrl, WebContents } from "./web-contents";
import { windowList } from "./window-list";
import { x11 } from "./x11/client";
import type { Rectangle, WindowNews, WindowStates } from "./x11/news";
import type { WindowLook } from "./x11/windows";

export type BrowserWindowOptions = Electron.BrowserWindowConstructorOptions & {
  /**
   * True for windows that the host itself opens, such as message boxes. They aren't part of the
   * window list.
   */
  isHelper?: boolean;
};

/**
 * Ordinary windows count from 1, and helpers all have 0.
 */
let lastId = 0;
/**
 * Milliseconds that `openFrom` waits for its page.
 */
const openerPatience = 1500;

/**
 * Joins a page, held by `webContents`, with an X window whose id is known only after `attach`.
 * Methods can be called before that: they update the local state at once and queue their work for
 * the X server with `#act`. What really happened comes back through `handleNews`, which emits the
 * events. `#handleClosed` is the single place where a window becomes destroyed.
 */
export class BrowserWindow extends EventEmitter {
  readonly id: number;
  readonly webContents: WebContents;
  readonly #options: BrowserWindowOptions;
  /**
   * The wanted appearance. Setters change it in place, and `showWindow` gets it when its turn in
   * the queue comes, so settings made before the X window exists still count.
   */
  readonly #look: WindowLook;
  readonly #parent: BrowserWindow | null;
  /**
   * Stays pending for a window that closes before its X window is found.
   */
  readonly #xWindow: Promise<number>;
  /**
   * 0 until `attach` has found the X window.
   */
  #xId = 0;
  #scale = 1;
  /** The requested bounds, until the X server reports the actual ones. */
  #bounds: Rectangle;
  /**
   * The last bounds that were reported. News is compared with these and not with `#bounds`, where
   * `setBounds` has already stored its request: the comparison would find no difference and
   * "resize" and "move" would be lost.
   */
  #knownBounds: Rectangle;
  #title: string;
  /**
   * Changes as soon as `show` or `hide` is called, ahead of the X server.
   */
  #isVisible = false;
  #isFocused = false;
  #isDestroyed = false;
  /**
   * True once closing has been agreed to, so that the listeners of "close" aren't asked again.
   */
  #isClosing = false;
  #states: WindowStates = { minimized: false, maximized: false, fullScreen: false };
  #giveXWindow: (id: number) => void = () => {};
  #tellPlaced = () => {};
  /** Resolves when the desktop has placed the window, so that its bounds are known, or it has closed. */
  readonly placed = new Promise<void>((resolve) => {
    this.#tellPlaced = resolve;
  });
  /**
   * End of the queue of operations on the X window.
   */
  #shown = Promise.resolve();

  constructor(options: BrowserWindowOptions = {}) {
    super();
    this.id = options.isHelper ? 0 : ++lastId;
    this.#options = options;
    this.#parent = (options.parent as unknown as BrowserWindow | undefined) ?? null;
    const { x = 0, y = 0, width = 800, height = 600 } = options;
    this.#bounds = this.#knownBounds = { x, y, width, height };
    this.#title = options.title ?? app.getName();
    // The position counts only if both coordinates are given: { x: 10 } alone still centers the
    // window. Size limits that are left out become 0.
    this.#look = {
      frame: options.frame !== false && options.titleBarStyle !== "hidden",
      skipTaskbar: options.skipTaskbar ?? false,
      onTop: options.alwaysOnTop ?? false,
      maximized: false,
      fullScreen: options.fullscreen ?? false,
      kiosk: options.kiosk ?? false,
      transientFor: null,
      position: options.x === undefined || options.y === undefined ? "center" : { x, y },
      minimumSize: [options.minWidth ?? 0, options.minHeight ?? 0],
      maximumSize: [options.maxWidth ?? 0, options.maxHeight ?? 0],
      resizable: options.resizable ?? true,
    };
    // The resolving function is kept, because `attach` supplies the id later.
    this.#xWindow = new Promise((resolve) => {
      this.#giveXWindow = resolve;
    });
    this.webContents = new WebContents({
      icon: typeof options.icon === "string" ? toFileUrl(options.icon) : null,
      mayClose: () => this.#mayClose(),
      handleClosed: () => this.#handleClosed(),
    });
    this.webContents.once("did-finish-load", () => this.emit("ready-to-show"));
    // Listeners that call `getTitle` during this event still get the previous title.
    this.webContents.on("page-title-updated", (event, title, isExplicit) => {
      this.emit("page-title-updated", event, title, isExplicit);
      this.#title = title;
    });
    if (!options.isHelper) {
      windowList.add(this);
      // Delayed until the constructor and its caller have finished, so that listeners get a
      // complete window and the caller can add its own listeners first.
      setImmediate(() => {
        app.emit("browser-window-created", {}, this);
        app.emit("web-contents-created", {}, this.webContents);
      });
    }
    // This merely queues the operations, as there is no X window yet.
    if (options.show !== false) this.show();
  }

  static getAllWindows = (): BrowserWindow[] => windowList.all as BrowserWindow[];
  static getFocusedWindow = (): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.isFocused()) ?? null;
  /**
   * Helpers share the id 0 but aren't in the list, so 0 finds nothing.
   */
  static fromId = (id: number): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.id === id) ?? null;
  static fromWebContents = (contents: object): BrowserWindow | null =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === contents) ?? null;

  /** Id of the X window, for other modules of the host. */
  get xWindow(): Promise<number> {
    return this.#xWindow;
  }

  get hasFrame(): boolean {
    return this.#look.frame;
  }

  async loadURL(url: string): Promise<void> {
    // Normalized because the address serves as a key: a bare host name, for instance, gains its
    // final slash. Text that isn't a valid URL is used as it is.
    const address = URL.canParse(url) ? new URL(url).href : url;
    // As long as there is no X window, a page for this window is still to come. It has to be
    // registered before loading starts, so that it can be recognized when it arrives.
    if (this.#xId === 0) expectedPages.byAddress.set(address, this);
    await this.webContents.loadURL(address);
  }

  /**
   * Opens an empty page through another window's page, which is much faster than through a browser
   * launch. Returns false when that page doesn't react.
   */
  async openFrom({ webContents: opener }: BrowserWindow): Promise<boolean> {
    const { targetId } = opener;
    // Registered before the request, because the page may arrive before the request is answered.
    expectedPages.byOpener.set(targetId, this);
    // A failure needs no handling here: the page doesn't come, and the time limit decides.
    opener.openEmptyPage().catch(() => {});
    const isThere = this.webContents.page.then(() => true);
    const isLate = new Promise<false>((resolve) => setTimeout(resolve, openerPatience, false));
    if (await Promise.race([isThere, isLate])) return true;
    // Otherwise a page that this opener opens later could be taken for this window's.
    expectedPages.byOpener.delete(targetId);
    return false;
  }

  /**
   * Takes over the page that the browser has opened for this window.
   *
   * @param drawn delays the window, because it would be white without its page, also in a dark theme
   */
  async attach(page: NewPage, url: string, drawn?: Promise<unknown>): Promise<void> {
    this.webContents.attach(page, url);
    const windowId = await this.#findEngineWindow(page);
    if (windowId === null) return;
    const { width, height } = this.#bounds;
    // Lets the search end when the window closes in the meantime.
    const closed = new Promise<void>((resolve) => this.once("closed", () => resolve()));
    const found = await findXWindow(windowId, { width, height }, closed);
    // The window can have closed during the waits above, and registering it now would leave an
    // entry in `byXId` that nothing removes.
    if (this.#isDestroyed || !found) return;
    const { id, scale } = found;
    this.#scale = scale;
    this.webContents.setView({ width, height, scale });
    this.#xId = id;
    // From here on news reaches the window, even while it still waits for `drawn`. The id is given
    // out last, since that sets the queue of `#act` going and thereby shows the window.
    byXId.set(id, this);
    await drawn;
    this.#giveXWindow(id);
  }

  /**
   * A page opened by another page exists before its window does, so this retries after each page
   * event. Returns null if the window has closed.
   */
  async #findEngineWindow({ target: { targetId }, session }: NewPage): Promise<number | null> {
    for (;;) {
      // The listeners are added before the question is asked. An event that fires while the answer
      // is under way would otherwise be missed, and the loop could wait for another that never
      // comes.
      const nextStep = new Promise<void>((resolve) => {
        session.once("Page.frameNavigated", () => resolve());
        session.once("Page.loadEventFired", () => resolve());
      });
      try {
        const { windowId } = await engine.browser.send("Browser.getWindowForTarget", { targetId });
        return windowId;
      } catch {
        if (this.#isDestroyed) return null;
        await nextStep;
      }
    }
  }

  /**
   * Absent parts of the news are unchanged. Bounds come first, so that listeners of "focus" and
   * "blur" already see the new ones.
   */
  handleNews({ focused, states, bounds }: WindowNews): void {
    if (bounds) this.#handleBounds(bounds);
    // A repeated report of the same focus emits nothing.
    if (focused !== undefined && focused !== this.#isFocused) {
      this.#isFocused = focused;
      this.emit(focused ? "focus" : "blur");
      if (!this.#options.isHelper)
        app.emit(focused ? "browser-window-focus" : "browser-window-blur", {}, this);
    }
    // News about a hidden window must not overwrite `#look`, which keeps, for example, that the
    // window was maximized for the next time it is shown.
    if (states && this.#isVisible) this.#handleStates(states);
  }

  #handleBounds(bounds: Rectangle) {
    const { x, y, width, height } = this.#knownBounds;
    // The actual bounds replace the requested ones, even where the desktop didn't grant the
    // request.
    this.#bounds = this.#knownBounds = bounds;
    if (width !== bounds.width || height !== bounds.height) {
      this.webContents.setView({ ...bounds, scale: this.#scale });
      this.emit("resize");
    }
    if (x !== bounds.x || y !== bounds.y) this.emit("move");
    // Also reached when the bounds equal the requested ones, in which case neither event is
    // emitted.
    this.#tellPlaced();
  }

  #handleStates(states: WindowStates) {
    const before = this.#states;
    // Stored before the events, so that listeners asking `isMaximized` get the new state. The copy
    // in `#look` brings the window back in the same state after `hide` and `show`.
    this.#states = states;
    this.#look.maximized = states.maximized;
    this.#look.fullScreen = states.fullScreen;
    if (states.minimized !== before.minimized) this.emit(states.minimized ? "minimize" : "restore");
    if (states.maximized !== before.maximized)
      this.emit(states.maximized ? "maximize" : "unmaximize");
    if (states.fullScreen !== before.fullScreen)
      this.emit(states.fullScreen ? "enter-full-screen" : "leave-full-screen");
  }

  /** Queues an operation on the X window, until that window exists. */
  #act(action: (id: number) => Promise<unknown>): void {
    // Each operation waits for the one before, which keeps the order of the calls. The final
    // `catch` turns a failure into a message, as a rejected promise would block all later
    // operations.
    this.#shown = this.#shown
      .then(() => this.#xWindow)
      .then(async (id) => {
        // Checked when the operation's turn comes, because the window may have been destroyed
        // while it waited.
        if (!this.#isDestroyed) await action(id);
      })
      .catch((error) => console.error(`Window ${this.id}:`, error));
  }

  /**
   * For a window that is already visible, this just gives it the focus.
   */
  show(): void {
    this.showInactive();
    this.focus();
  }

  showInactive(): void {
    if (this.#isVisible) return;
    this.#isVisible = true;
    // The parent's X window has to exist first, because its id goes into `transientFor`. "show" is
    // emitted once the X server call has finished, later than `isVisible` changes.
    this.#act(async (id) => {
      if (this.#parent) this.#look.transientFor = await this.#parent.xWindow;
      await x11.call("showWindow", id, this.#look);
      this.emit("show");
    });
  }

  hide(): void {
    if (!this.#isVisible) return;
    // Dropped at once, so that a `focus` or state change that follows queues nothing for the
    // hidden window.
    this.#isVisible = false;
    this.#act(async (id) => {
      await x11.call("hideWindow", id);
      this.emit("hide");
    });
  }

  focus(): void {
    if (this.#isVisible) this.#act((id) => x11.call("activateWindow", id));
  }

  blur(): void {
    this.#act((id) => x11.call("lowerWindow", id));
  }

  isVisible = (): boolean => this.#isVisible && !this.#isDestroyed;
  isFocused = (): boolean => this.#isFocused && !this.#isDestroyed;
  isMinimized = (): boolean => this.#states.minimized;
  isMaximized = (): boolean => this.#states.maximized;
  isFullScreen = (): boolean => this.#states.fullScreen;
  isDestroyed = (): boolean => this.#isDestroyed;

  minimize(): void {
    this.#act((id) => x11.call("minimizeWindow", id));
  }

  /**
   * Undoes one step: a window that is both minimized and maximized loses the first state now and
   * the second with another call, after the change has been reported.
   */
  restore(): void {
    if (this.#states.minimized) this.#act((id) => x11.call("restoreWindow", id));
    else if (this.#states.maximized) this.unmaximize();
  }

  maximize(): void {
    // Set before `show`, so that a hidden window appears maximized right away. `isMaximized`
    // changes later, when the X server reports the state.
    this.#look.maximized = true;
    if (!this.#isVisible) this.show();
    this.#setState(true, "_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ");
  }

  unmaximize(): void {
    this.#look.maximized = false;
    this.#setState(false, "_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ");
  }

  setFullScreen(on: boolean): void {
    this.#look.fullScreen = on;
    this.#setState(on, "_NET_WM_STATE_FULLSCREEN");
  }

  /** Takes effect the next time the window is shown. */
  setKiosk(on: boolean): void {
    this.#look.kiosk = on;
  }

  /**
   * The level is accepted for compatibility with Electron's signature and has no effect.
   */
  setAlwaysOnTop(on: boolean, _level?: string): void {
    this.#look.onTop = on;
    this.#setState(on, "_NET_WM_STATE_ABOVE");
  }

  setSkipTaskbar(skip: boolean): void {
    this.#look.skipTaskbar = skip;
    this.#setState(skip, "_NET_WM_STATE_SKIP_TASKBAR");
  }

  /**
   * This state isn't part of `#look`, so for a hidden window the call is lost.
   */
  flashFrame(on: boolean): void {
    this.#setState(on, "_NET_WM_STATE_DEMANDS_ATTENTION");
  }

  #setState(on: boolean, ...names: string[]): void {
    // Nothing is sent for a hidden window; states that are kept in `#look` are applied by the next
    // `showWindow`.
    if (this.#isVisible) this.#act((id) => x11.call("setWindowState", id, on, ...names));
  }

  /**
   * A copy, so that callers can't change the window's own record.
   */
  getBounds = (): Rectangle => ({ ...this.#bounds });
  getSize = (): [number, number] => [this.#bounds.width, this.#bounds.height];

  /**
   * `getBounds` returns the request at once, while `#knownBounds` stays as it is until the X
   * server reports the change.
   */
  setBounds(bounds: Partial<Rectangle>): void {
    this.#bounds = { ...this.#bounds, ...bounds };
    // A new size alone keeps a "center" position. With y at 20, { x: 50 } fixes the position at
    // 50, 20.
    if (bounds.x !== undefined || bounds.y !== undefined)
      this.#look.position = { x: this.#bounds.x, y: this.#bounds.y };
    this.#act((id) => x11.call("placeWindow", id, bounds));
  }

  setSize = (width: number, height: number): void => this.setBounds({ width, height });

  center(): void {
    this.#look.position = "center";
    this.#act((id) => x11.call("centerWindow", id));
  }

  setMinimumSize(width: number, height: number): void {
    this.#look.minimumSize = [width, height];
    this.#act((id) => x11.call("setWindowLimits", id, this.#look));
  }

  isResizable = (): boolean => this.#look.resizable;

  setTitle(title: string): void {
    this.#title = title;
    this.webContents.setTitle(title);
  }

  getTitle = (): string => this.#title;

  /** The window's id as a source of `desktopCapturer`. */
  getMediaSourceId = (): string => `window:${this.#xId}:0`;

  moveAbove(mediaSourceId: string): void {
    // "window:123:0" gives 123. An id that was taken before its X window was found contains 0 and
    // is refused.
    const sibling = Number(mediaSourceId.split(":")[1]);
    if (!Number.isInteger(sibling) || sibling <= 0) throw new Error("Invalid media source id");
    this.#act((id) => x11.call("stackWindow", id, sibling));
  }

  moveTop(): void {
    this.#act((id) => x11.call("raiseWindow", id));
  }

  reload = (): void => this.webContents.reload();
  getParentWindow = (): BrowserWindow | null => this.#parent;
  /**
   * Helpers aren't in the list, so they are missing here even if they have this window as parent.
   */
  getChildWindows = (): BrowserWindow[] =>
    BrowserWindow.getAllWindows().filter((window) => window.getParentWindow() === this);

  // Without effect on Linux, as in Electron.
  setVibrancy(_type: string | null): void {}
  setOverlayIcon(_overlay: unknown, _description: string): void {}
  setClosable(_closable: boolean): void {}
  isClosable = (): boolean => true;

  /** Closes the window unless a listener of "close" prevents it. */
  close(): void {
    if (this.#mayClose()) this.destroy();
  }

  /** Closes the window without a "close" event. */
  destroy(): void {
    if (this.#isDestroyed) return;
    // Set before the page closes, so that `#mayClose` agrees without emitting "close".
    this.#isClosing = true;
    // Makes the window vanish immediately instead of when the browser has closed the page. Errors
    // are ignored because the X window may already be gone.
    if (this.#xId) x11.call("hideWindow", this.#xId).catch(() => {});
    this.webContents.close();
    this.webContents.abandon();
  }

  #mayClose(): boolean {
    // Once closing is agreed, asking again emits no second "close" event.
    if (this.#isClosing || this.#isDestroyed) return true;
    const event = createCancellableEvent({ sender: this });
    this.emit("close", event);
    // After a refusal this is false again, so the next attempt asks the listeners anew.
    this.#isClosing = !event.defaultPrevented;
    return this.#isClosing;
  }

  #handleClosed() {
    // Closing can be reported more than once, and the events below must not be repeated.
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#isVisible = false;
    byXId.delete(this.#xId);
    expectedPages.forget(this);
    this.#tellPlaced();
    // Children go first, while this window is still in the list. The last child would otherwise
    // count as the last window and set off "window-all-closed" too early.
    for (const child of this.getChildWindows()) child.destroy();
    windowList.remove(this);
    this.emit("closed");
    // Has to follow "closed", since `attach` waits for that event with a listener of its own.
    this.removeAllListeners();
    // Comes after the listeners of "closed": if one of them has opened a new window, the list
    // isn't empty and the program goes on.
    if (!this.#options.isHelper && windowList.all.length === 0) app.handleAllWindowsClosed();
  }
}

// These two statements do nothing at run time. They let the type checker compare the class with
// the parts of Electron's interface that are listed.
BrowserWindow satisfies Calls<
  Pick<typeof Electron.BrowserWindow, "fromId" | "fromWebContents" | "getAllWindows">
>;
BrowserWindow.prototype satisfies Calls<
  Pick<
    Electron.BrowserWindow,
    | "center"
    | "close"
    | "destroy"
    | "flashFrame"
    | "focus"
    | "getBounds"
    | "getMediaSourceId"
    | "getSize"
    | "getTitle"
    | "hide"
    | "isClosable"
    | "isDestroyed"
    | "isFocused"
    | "isFullScreen"
    | "isMaximized"
    | "isMinimized"
    | "isVisible"
    | "loadURL"
    | "maximize"
    | "minimize"
    | "moveAbove"
    | "moveTop"
    | "on"
    | "once"
    | "reload"
    | "restore"
    | "setAlwaysOnTop"
    | "setBounds"
    | "setClosable"
    | "setFullScreen"
    | "setKiosk"
    | "setMinimumSize"
    | "setOverlayIcon"
    | "setSize"
    | "setSkipTaskbar"
    | "setTitle"
    | "setVibrancy"
    | "show"
    | "unmaximize"
  >
>;

/**
 * Holds a window from `attach` until `#handleClosed`. News about other X windows finds no entry
 * and is dropped.
 */
const byXId = new Map<number, BrowserWindow>();
x11.on("window", (news) => byXId.get(news.id)?.handleNews(news));
