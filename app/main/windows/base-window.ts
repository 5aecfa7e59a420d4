/*
 * Wraps one Electron window, forwards its events to the page inside it and keeps the state that
 * closing and crash handling depend on. The constructor binds the handlers, and a subclass decides
 * in handleWindowClose whether a close request goes through. A request runs from close() or the
 * window's own button to the native close event, then to that method and, unless prevented, to
 * handleWindowClosed. That drops the native window, after which sending, hiding and showing do
 * nothing.
 */
import {
  type BrowserWindow,
  dialog,
  type MessageBoxOptions,
  type MessageBoxReturnValue,
  type OpenDevToolsOptions,
  type RenderProcessGoneDetails,
} from "electron";
import type { Payload, PushChannel } from "@/constants/channels";
import { remoteEvents, WINDOW_EVENT } from "@/constants/remote-events";
import { loadImage } from "@/main/images";
import { bindContextMenu } from "./context-menu";
import { bindEmbeddedPages } from "./embedded-pages";

export type CloseReason = "close" | "quit";

/**
 * The one part of Electron's close event that the handlers use. Preventing works only while the
 * event is being dispatched, not after an await.
 */
export interface ClosingEvent {
  preventDefault(): void;
}

export interface AppBaseWindowOptions {
  name: string;
  type: string;
  /**
   * Leaving this out counts as true, because buildContextMenu fills in its default for undefined.
   */
  editableContextMenu?: boolean;
  selectableContextMenu?: boolean;
  createTime?: number;
  maximize?: boolean;
  /** Image shown on the taskbar button while the window is focused. */
  overlayIcon?: string;
  /**
   * Asks before closing. A text marks a simple question; with true, the subclass decides what
   * happens.
   */
  closeConfirm?: boolean | string;
  /** Language key of a child window's question. */
  closeConfirmLabel?: string;
  onFocus?(window: AppBaseWindow): void;
  /**
   * In a child window this runs for each close request, before the question is answered, so it can
   * run several times for one window.
   */
  onClose?(event: ClosingEvent, reason: CloseReason | undefined, window: AppBaseWindow): void;
  onClosed?(window: AppBaseWindow): void;
}

/** Time within which all windows of a crashed process receive the crash event. */
const SHARED_CRASH_TIME = 100;

const devToolsModes = ["left", "right", "bottom", "undocked", "detach"] as const;

/** Base class of all windows that show a page of the application. */
export abstract class AppBaseWindow {
  readonly name: string;
  readonly type: string;
  readonly createTime: number;
  /** Null once the window has closed. */
  nativeWindow: BrowserWindow | null;
  /**
   * Set by destroy() as well as by the closed event, so code that resumes after a wait can check
   * it.
   */
  closed = false;
  /**
   * Stays undefined until close() is called, since the window's own close button doesn't pass
   * through that method.
   */
  closeReason: CloseReason | undefined;
  lastRequestCloseTime = 0;
  /** Time of the latest focus. */
  focusTime: number;
  /** True after a crash, until the page has been reloaded. */
  protected isPageGone = false;
  /** Number of message boxes that the page has open. */
  protected openMessages = 0;

  constructor(
    nativeWindow: BrowserWindow,
    readonly options: AppBaseWindowOptions,
  ) {
    this.nativeWindow = nativeWindow;
    this.name = options.name;
    this.type = options.type;
    this.createTime = options.createTime ?? Date.now();
    this.focusTime = Date.now();
    // The name must be set by now, because the handlers bound here log with it.
    this.bindWindowEvents(nativeWindow);
    this.bindPageEvents(nativeWindow);
    // Comes after the binding, so that the resulting maximize event already finds its handler.
    if (options.maximize) nativeWindow.maximize();
  }

  protected abstract handleWindowClose(event: ClosingEvent): void;

  close(reason: CloseReason = "close"): void {
    // Stored first, because the native close event reads it while close() is still running.
    this.closeReason = reason;
    this.nativeWindow?.close();
  }

  closeAndDestroy(): void {
    this.log("force close");
    this.destroy();
  }

  destroy(): void {
    this.log("destroy");
    const window = this.nativeWindow;
    if (!window || window.isDestroyed()) return;
    // Electron's destroy() skips the close event, so no handler can prevent it, but the closed
    // event still fires and leads to onClosed.
    this.closed = true;
    window.destroy();
    this.nativeWindow = null;
  }

  hide(): void {
    this.nativeWindow?.hide();
  }

  showAndFocus(): void {
    this.log("show and focus");
    const window = this.nativeWindow;
    if (!window || window.isDestroyed()) return;
    // Tested before visibility, because a minimized window has to be restored before focusing it
    // has a visible effect.
    if (window.isMinimized()) {
      window.restore();
      window.focus();
    } else if (window.isVisible()) window.focus();
    else window.show();
  }

  async showMessageBox(options: MessageBoxOptions): Promise<MessageBoxReturnValue> {
    const window = this.nativeWindow;
    this.openMessages += 1;
    try {
      // The await keeps the count raised while the box is open; returning the bare promise would
      // run the finally block at once. The block also lowers the count when the dialog fails.
      return await (window
        ? dialog.showMessageBox(window, options)
        : dialog.showMessageBox(options));
    } finally {
      this.openMessages -= 1;
    }
  }

  openDevTools(options?: Partial<OpenDevToolsOptions>): void {
    // An unset or unknown variable finds no entry and gives "bottom". A mode in the options wins,
    // since they are spread last: "left" in the variable and "detach" in the options open a
    // detached window.
    const mode = devToolsModes.find((name) => name === process.env.DEV_TOOLS_MODE) ?? "bottom";
    this.nativeWindow?.webContents.openDevTools({ mode, ...options });
  }

  sendToRenderer<C extends PushChannel>(channel: C, ...args: Payload<C>): void {
    if (!this.nativeWindow) return;
    this.log("send to renderer", channel, ...args);
    // Electron throws when an argument can't be cloned, such as a function. Catching it keeps a
    // failed message from interrupting the window event that caused it.
    try {
      this.nativeWindow.webContents.send(channel, ...args);
    } catch (error) {
      this.log("failed sending to renderer", error);
    }
  }

  changeLang(langName: string): void {
    this.sendToRenderer(remoteEvents.EVENT_APP_LANG_CHANGE, langName);
  }

  protected log(event: string, ...details: unknown[]): void {
    console.log(`>> AppBaseWindow[${this.name}]: ${event}`, ...details);
  }

  protected handleWindowClosed(callback?: () => void): void {
    this.log("closed");
    // The callback runs before this method drops the native window, whereas onClosed runs last and
    // finds closed true and nativeWindow null.
    callback?.();
    this.closed = true;
    this.nativeWindow = null;
    this.options.onClosed?.(this);
  }

  private handleWindowFocus(window: BrowserWindow): void {
    this.log("focus");
    const { overlayIcon, onFocus } = this.options;
    if (overlayIcon) window.setOverlayIcon(loadImage(overlayIcon), this.name);
    this.focusTime = Date.now();
    onFocus?.(this);
  }

  private bindWindowEvents(window: BrowserWindow): void {
    window.on("show", () => this.sendToRenderer(WINDOW_EVENT.SHOW));
    window.on("hide", () => this.sendToRenderer(WINDOW_EVENT.HIDE));
    window.on("focus", () => {
      this.sendToRenderer(WINDOW_EVENT.FOCUS);
      this.handleWindowFocus(window);
    });
    window.on("blur", () => this.sendToRenderer(WINDOW_EVENT.BLUR));
    window.on("restore", () => this.sendToRenderer(WINDOW_EVENT.RESTORE));
    window.on("minimize", () => this.sendToRenderer(WINDOW_EVENT.MINIMIZE));
    window.on("maximize", () => this.sendToRenderer(WINDOW_EVENT.MAXIMIZE));
    window.on("unmaximize", () => this.sendToRenderer(WINDOW_EVENT.UNMAXIMIZE));
    window.on("leave-full-screen", () => this.sendToRenderer(WINDOW_EVENT.LEAVE_FULL_SCREEN));
    // The handler has to prevent the event synchronously; to ask first, it must prevent it and
    // call close() again later.
    window.on("close", (event) => this.handleWindowClose(event));
    window.on("closed", () => this.handleWindowClosed());
  }

  private bindPageEvents({ webContents }: BrowserWindow): void {
    bindEmbeddedPages(webContents, this);
    // Title and window are functions, read at each click, so a window that has closed meanwhile
    // gives null and opens no menu.
    bindContextMenu(webContents, {
      title: () => `Window: ${this.name}（${this.type}）`,
      window: () => this.nativeWindow,
      editable: this.options.editableContextMenu,
      selectable: this.options.selectableContextMenu,
    });
    webContents.on("did-finish-load", () => {
      this.isPageGone = false;
    });
    webContents.on("render-process-gone", (_event, details) => this.handlePageGone(details));
  }

  protected handlePageGone(details: RenderProcessGoneDetails): void {
    // Set before the wait below, so that a close request arriving in the meantime already knows
    // that the page can't answer.
    this.isPageGone = true;
    void this.askAfterCrash(details);
  }

  private async askAfterCrash({ exitCode, reason }: RenderProcessGoneDetails): Promise<void> {
    // Child windows share the process of their main window. It closes them when it has crashed too.
    await new Promise((resolve) => setTimeout(resolve, SHARED_CRASH_TIME));
    // The window may have closed during the wait, and then there is nothing left to ask about.
    if (this.closed || !this.nativeWindow) return;
    const message = `The renderer process has been crashed, you can reload or close current window. There are more details: exitCode=${exitCode}, reason=${reason}.`;
    console.error(`>> ERROR: ${message}`);
    // Calls the dialog directly, so this box isn't counted in openMessages.
    const { response } = await dialog.showMessageBox(this.nativeWindow, {
      type: "info",
      title: "Renderer process crashed.",
      message,
      buttons: ["Reload", "Close"],
    });
    // The response is the index of the button: 0 reloads, 1 closes. The window can also vanish
    // while the box is open, hence the optional call.
    if (response === 0) this.nativeWindow?.webContents.reload();
    else this.close();
  }
}
