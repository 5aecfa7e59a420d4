import {
  app,
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  type DidCreateWindowDetails,
  type HandlerDetails,
  type RenderProcessGoneDetails,
  type WebContents,
  type WindowOpenHandlerResponse,
} from "electron";
import { remoteEvents } from "@/constants/remote-events";
import { mainLang } from "@/main/language";
import { macQuit } from "@/main/platform";
import { askQuestion } from "@/main/question";
import { PERF, PERF_MARK } from "@/utils/perf";
import type { AppBaseWindowOptions, ClosingEvent } from "./base-window";
import { AppChildWindow } from "./child-window";
import { answerMainWindowClose, type CloseAnswer } from "./close-rules";
import { AppTrayWindow, type BuiltTray } from "./tray-window";
import { type ChildWindowOptions, readWindowFeatures } from "./window-features";
import { getPageSettings, getWindowLook } from "./window-options";
import { answerWindowRequest } from "./window-requests";
import { buildWindowUrl, getMainPageUrl } from "./window-url";

/** Time in which a responsive page reacts to a close request. */
const PAGE_ANSWER_TIME = 500;

export interface AppWindowOptions extends Omit<AppBaseWindowOptions, "name" | "type"> {
  type?: string;
  /** "onLoad" shows the window once its page has loaded. */
  show?: boolean | "onLoad";
  /** The placeholders "{type}" and "{name}" are replaced. */
  url?: string;
  urlParams?: string | Record<string, string>;
  hashRoute?: string;
  preventNavigate?: boolean;
  preventUnload?: boolean;
  /** Size, position and other options of Electron's window. */
  nativeOptions?: BrowserWindowConstructorOptions;
  trayBuilder?(window: AppWindow): BuiltTray;
  onChildClosed?(child: AppChildWindow): void;
  onShow?(window: AppWindow): void;
  onLoad?(window: AppWindow): void;
}

function createNativeWindow({
  type = "main",
  show = "onLoad",
  nativeOptions,
}: AppWindowOptions): BrowserWindow {
  return new BrowserWindow({
    width: 1280,
    height: 800,
    minWidth: 748,
    minHeight: 510,
    ...getWindowLook(),
    ...nativeOptions,
    show: show === true,
    webPreferences: {
      ...getPageSettings(),
      backgroundThrottling: type !== "main",
      ...nativeOptions?.webPreferences,
    },
  });
}

/** A main window with its child windows and tray icon. */
export class AppWindow extends AppTrayWindow {
  readonly childWindows = new Map<string, AppChildWindow>();
  private closeConfirm: boolean | string;
  private isAsking = false;

  constructor(private readonly windowOptions: AppWindowOptions = {}) {
    const nativeWindow = createNativeWindow(windowOptions);
    const type = windowOptions.type ?? "main";
    super(nativeWindow, { ...windowOptions, type, name: `${type}-${nativeWindow.id}` });
    const { trayBuilder } = windowOptions;
    if (trayBuilder) this.trayBuilder = () => trayBuilder(this);
    this.closeConfirm = windowOptions.closeConfirm ?? false;
    this.bindAppearance(nativeWindow);
    this.bindUnload(nativeWindow.webContents);
    this.bindWindowRequests(nativeWindow.webContents);
    this.load(nativeWindow);
  }

  get allChildWindows(): AppChildWindow[] {
    return [...this.childWindows.values()];
  }

  getChildWindow(name: string): AppChildWindow | undefined {
    return this.childWindows.get(name);
  }

  closeAllChildWindows(): void {
    for (const child of this.allChildWindows) child.closeAndDestroy();
    this.childWindows.clear();
  }

  override closeAndDestroy(): void {
    this.closeAllChildWindows();
    super.closeAndDestroy();
  }

  protected override handleWindowClose(event: ClosingEvent): void {
    const { closeReason, closed, closeConfirm } = this;
    this.logMain(`close, reason=${closeReason}, closed=${closed}, closeConfirm=${closeConfirm}`);
    if (PERF || closed) {
      this.closed = true;
      return;
    }
    this.options.onClose?.(event, closeReason, this);
    const answer = answerMainWindowClose({
      closeConfirm,
      isPageGone: this.isPageGone,
      lastRequestCloseTime: this.lastRequestCloseTime,
      now: Date.now(),
    });
    if (answer === "close") {
      this.closed = true;
      return;
    }
    event.preventDefault();
    const isQuitting = closeReason === "quit" || macQuit.isRequested;
    if (this.isAsking || (!isQuitting && this.openMessages > 0)) return;
    if (answer === "askToQuit" && !isQuitting) void this.handleSecondClick();
    else void this.handleCloseRequest(answer);
  }

  /**
   * Handles the second click of a double click on the close button: asks only if the page hasn't
   * reacted to the first one.
   */
  private async handleSecondClick(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, PAGE_ANSWER_TIME));
    const window = this.nativeWindow;
    if (this.isAsking || this.openMessages > 0 || !window?.isVisible()) return;
    if (!window.isMinimized()) await this.handleCloseRequest("askToQuit");
  }

  /** Child windows depend on the data of this window's page. */
  protected override handlePageGone(details: RenderProcessGoneDetails): void {
    this.closeAllChildWindows();
    super.handlePageGone(details);
  }

  protected override handleWindowClosed(): void {
    super.handleWindowClosed(() => {
      this.closeAllChildWindows();
      this.destroyTray();
    });
  }

  private async handleCloseRequest(answer: Exclude<CloseAnswer, "close">): Promise<void> {
    if (answer === "askPage") {
      this.lastRequestCloseTime = Date.now();
      this.sendToRenderer(remoteEvents.EVENT_WINDOW_WILL_CLOSE, this.closeReason ?? "close");
      this.closeReason = undefined;
    } else if (await this.askToLeave(answer)) setImmediate(() => this.closeAndDestroy());
    else {
      // Reset after a refusal, so that the next request states its own reason.
      this.closeReason = undefined;
      macQuit.isRequested = false;
      return;
    }
    if (!macQuit.isRequested) return;
    this.closeConfirm = false;
    // Electron ignores this call until the close that has just been prevented has ended the first quit.
    setImmediate(() => app.quit());
  }

  private async askToLeave(answer: "askToQuit" | "askToClose"): Promise<boolean> {
    const cancel = mainLang.string("common.cancel", "取消");
    this.isAsking = true;
    try {
      return await askQuestion(
        this.nativeWindow,
        answer === "askToQuit"
          ? {
              message: mainLang.string("common.confirmQuitIM", "确定要退出吗？"),
              confirm: mainLang.string("common.exitIM", "立即退出"),
              cancel,
            }
          : {
              message: mainLang.string("common.closeWindowConfirm", "确定要关闭窗口吗？"),
              confirm: mainLang.string("common.close", "关闭"),
              cancel,
            },
      );
    } catch (error) {
      this.logMain("error when show close message box: ", error);
      return false;
    } finally {
      this.isAsking = false;
    }
  }

  private bindAppearance(window: BrowserWindow): void {
    const { show = "onLoad", onShow, onLoad } = this.windowOptions;
    window.once("ready-to-show", () => {
      this.logMain("ready to show");
      PERF_MARK("appReadyToShow");
      window.webContents.setZoomFactor(1);
    });
    window.once("show", () => {
      this.logMain("first show");
      PERF_MARK("appShowWindow");
      onShow?.(this);
    });
    window.webContents.on("did-finish-load", () => {
      this.logMain("did finish load");
      PERF_MARK("appFinishLoad");
      if (show === "onLoad") this.showAndFocus();
      onLoad?.(this);
    });
  }

  private bindUnload(contents: WebContents): void {
    if (this.windowOptions.preventUnload === false) return;
    // Prevents the page from cancelling its unload.
    contents.on("will-prevent-unload", (event) => event.preventDefault());
  }

  /**
   * Rules for all pages with a bridge: no navigation to other pages, and only windows of the
   * application.
   */
  private bindWindowRequests(contents: WebContents, ownUrl?: string): void {
    contents.setWindowOpenHandler((details) => this.handleWindowRequest(details));
    contents.on("did-create-window", (window, details) => this.addChildWindow(window, details));
    if (this.windowOptions.preventNavigate === false) return;
    contents.on("will-navigate", (event) => {
      // The first load of a new child window also triggers this event.
      if (event.url === ownUrl) return;
      event.preventDefault();
      this.logMain("prevented navigation", event.url);
    });
  }

  private handleWindowRequest(details: HandlerDetails): WindowOpenHandlerResponse {
    this.logMain("will open window", details);
    const answer = answerWindowRequest("window", details, app.getAppPath());
    if (answer === "openChild") {
      const overrideBrowserWindowOptions: ChildWindowOptions = {
        ...getWindowLook(),
        center: true,
        ...readWindowFeatures(details.features),
        webPreferences: getPageSettings(),
      };
      return { action: "allow", overrideBrowserWindowOptions };
    }
    if (answer === "tellMainPage") {
      this.sendToRenderer(remoteEvents.EVENT_APP_OPEN_URL, details.url);
    }
    return { action: "deny" };
  }

  private addChildWindow(window: BrowserWindow, details: DidCreateWindowDetails): void {
    const child: AppChildWindow = new AppChildWindow(this.name, window, details, {
      onClosed: () => this.handleChildWindowClosed(child),
    });
    this.logMain("created child window", child.name, details.url);
    if (!child.name) {
      console.error(`>> AppWindow[${this.name}]: a child window without a name`, details.url);
      child.destroy();
      return;
    }
    this.childWindows.get(child.name)?.closeAndDestroy();
    this.childWindows.set(child.name, child);
    this.bindWindowRequests(window.webContents, details.url);
  }

  private handleChildWindowClosed(child: AppChildWindow): void {
    if (this.childWindows.get(child.name) === child) this.childWindows.delete(child.name);
    this.windowOptions.onChildClosed?.(child);
    if (!this.closed) this.nativeWindow?.setOverlayIcon(null, "");
  }

  private load(window: BrowserWindow): void {
    const { url = getMainPageUrl(), urlParams, hashRoute } = this.windowOptions;
    const address = buildWindowUrl(url, { params: urlParams, hash: hashRoute }, app.getAppPath())
      .replace("{type}", this.type)
      .replace("{name}", this.name);
    window.loadURL(address).catch((error) => {
      if (!this.closed) console.error(`>> AppWindow[${this.name}]: cannot load its page`, error);
    });
  }
}
