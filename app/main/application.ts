/*
 * Coordinates the main process of the desktop program, from its first window to its end. The
 * constructor only binds events and channels; `ready` then opens a window and builds the menus,
 * and the first page that reports its interface brings the config that completes the setup. Main
 * windows are registered in one map, which the lookups, the language change and the quitting all
 * go through. A window that closes takes itself out of the map, and the last one to do so starts
 * `quit`.
 */
import {
  app,
  BrowserWindow,
  globalShortcut,
  Menu,
  screen,
  shell,
  type WebContents,
} from "electron";
import { type ConfigOverrides, updateConfig } from "@/config";
import type { QuitTask } from "@/constants/channel-data";
import { remoteEvents } from "@/constants/remote-events";
import { PERF_MARK } from "@/utils/perf";
import type { TextTable } from "@/utils/text-map";
import { bindProductChannels } from "./channels/product";
import { applicationIdPrefix, communityAddress, mainConfig } from "./config";
import { chooseExternalAction } from "./external-address";
import { mainLang } from "./language";
import { describeAboutPanel } from "./menus/about-panel";
import { buildAppMenuTemplate, buildDockMenuTemplate } from "./menus/application-menu";
import { isMac, isWindows } from "./platform";
import { askQuestion } from "./question";
import { startQuitTask } from "./quit-task";
import { ScreenCaptureService } from "./screenshot/capture-service";
import { buildMainWindowTray, buildTrayMenu } from "./tray";
import { AppWindow, type AppWindowOptions } from "./windows/app-window";
import type { AppBaseWindow } from "./windows/base-window";
import type { AppChildWindow } from "./windows/child-window";
import { handleEmbeddedPageCreated } from "./windows/embedded-pages";
import type { BuiltTray } from "./windows/tray-window";

/** Head start for a program that is launched while quitting, before the windows close. */
const QUIT_TASK_TIME = 2000;
/** Time for the engine to write the pages' latest storage changes to disk. */
const QUIT_TIME = 1000;

/** Delay between the first interface and the creation of the screenshot overlays. */
const PREPARE_CAPTURE_DELAY = 1000;

const wait = (time: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, time));

/** The application object: creates, finds and closes the main windows, and quits the program. */
export class TavrixApp {
  /** Main windows by name, in the order in which they were opened. */
  readonly appWindowMap = new Map<string, AppWindow>();
  readonly screenCapture = new ScreenCaptureService();
  /**
   * Turns true after the first page has reported its interface and stays so, which limits the
   * config update and the screenshot preparation to one run.
   */
  firstMainWindowReady = false;
  /**
   * Set at the end of `ready`. While it is false, requests for further windows and macOS
   * activations are ignored, and a window counts as the one of the program's start.
   */
  isReady = false;
  private isAskingForWindow = false;

  constructor() {
    this.bindAppEvents();
    bindProductChannels(this);
    console.log(`>> TavrixApp: created, app path is "${app.getAppPath()}".`);
  }

  /**
   * The search leaves child windows out by default, so the class check mainly narrows the type;
   * null means that no main window is open.
   */
  get lastFocusedAppWin(): AppWindow | null {
    const window = this.getLastFocusedWindow();
    return window instanceof AppWindow ? window : null;
  }

  /**
   * Call this after Electron's own ready event, because windows and `screen` can't be used
   * earlier. `isReady` has to be set after the window is opened, or `createMainWindow` would no
   * longer recognise an automatic start.
   */
  ready(): void {
    PERF_MARK("appReady");
    this.openOrCreateWindow();
    this.createDockMenu();
    this.buildAppMenu();
    this.isReady = true;
    PERF_MARK("appLaunched", "appReady", "appLaunchTime");
    console.log(">> TavrixApp: ready.");
  }

  /**
   * Compares the focus times of the candidates and returns null if there are none. On a tie the
   * earlier candidate stays: with times 5, 9 and 9 the second window wins.
   */
  getLastFocusedWindow({ includeChildWindow = false } = {}): AppBaseWindow | null {
    const windows = [...this.appWindowMap.values()].flatMap((window): AppBaseWindow[] =>
      includeChildWindow ? [window, ...window.allChildWindows] : [window],
    );
    return windows.reduce<AppBaseWindow | null>(
      (last, window) => (last && last.focusTime >= window.focusTime ? last : window),
      null,
    );
  }

  getAppWindow(name: string): AppWindow | undefined {
    return this.appWindowMap.get(name);
  }

  /**
   * Looks for the name only within the family of the given native window. A main window can
   * therefore reach itself and its children, but another main window's name gives null, and so
   * does a call with a child window as the caller.
   */
  getAppWindowOrChildWindow(window: BrowserWindow, name: string): AppBaseWindow | null {
    const owner = [...this.appWindowMap.values()].find(
      ({ nativeWindow }) => nativeWindow === window,
    );
    return (owner?.name === name ? owner : owner?.getChildWindow(name)) ?? null;
  }

  /** Returns null for pages that belong to no application window. */
  findWindowOfPage(page: WebContents): AppWindow | AppChildWindow | null {
    // Compares page objects by identity, so a page embedded in a window doesn't match the window's
    // own page and gives null.
    for (const window of this.appWindowMap.values()) {
      for (const candidate of [window, ...window.allChildWindows]) {
        if (candidate.nativeWindow?.webContents === page) return candidate;
      }
    }
    return null;
  }

  /**
   * Registers the window under the name that it carries and returns that name, which callers use
   * for later lookups.
   */
  createAppWindow(options: AppWindowOptions): string {
    const window: AppWindow = new AppWindow({
      ...options,
      // The callbacks stand after the spread options and so replace handlers of the same name.
      // They read `window` when they run, so `AppWindow` must not call them from its constructor,
      // where the constant isn't assigned yet.
      onClosed: () => this.handleAppWindowClosed(window),
      onChildClosed: (child) => this.handleAppChildWindowClosed(child),
    });
    this.appWindowMap.set(window.name, window);
    console.log(`>> TavrixApp: create ${window.type} window "${window.name}".`);
    return window.name;
  }

  /**
   * Computes whether to show the window from the state at the time of the call: with
   * "--open-at-login", before `isReady` and with an empty map it stays hidden, while a second
   * window appears on load. Configured sizes that are missing or 0 fall back to the defaults. The
   * development bounds come last, so they replace width and height but leave the minimum sizes.
   */
  createMainWindow(): string {
    const { ui } = mainConfig;
    // After an automatic start at login the first window stays hidden in the tray.
    const isInBackground =
      process.argv.includes("--open-at-login") && !this.isReady && this.appWindowMap.size === 0;
    const isDevelopment = Boolean(process.env.HOT);
    return this.createAppWindow({
      show: isInBackground ? false : "onLoad",
      closeConfirm: true,
      trayBuilder: (window) => this.buildMainWindowTray(window),
      onShow: isDevelopment ? (window) => window.openDevTools() : undefined,
      nativeOptions: {
        width: ui["app.windowDefaultWidth"] || 1000,
        height: ui["app.windowDefaultHeight"] || 750,
        minWidth: ui["app.windowMinWidth"] || 748,
        minHeight: ui["app.windowMinHeight"] || 510,
        ...(isDevelopment && getDevelopmentBounds()),
      },
    });
  }

  /**
   * A confirmed question opens another window; a declined one brings the last focused window to
   * the front instead.
   */
  async requestCreateMainWindow(): Promise<void> {
    // A double click would otherwise ask twice.
    if (!this.isReady || this.isAskingForWindow) return;
    console.log(">> TavrixApp: confirm create main window.");
    // Set before the first `await`, so that a second call in the meantime already sees it.
    this.isAskingForWindow = true;
    try {
      const isConfirmed = await askQuestion(null, {
        message: mainLang.string(
          "common.confirmCreateAppWindow",
          "Do you want to open a new window? (You can log in another account in this window）",
        ),
        confirm: mainLang.string("common.confirm", "Confirm"),
        cancel: mainLang.string("common.cancel", "Cancel"),
      });
      if (isConfirmed) this.createMainWindow();
      else this.openOrCreateWindow();
    } finally {
      // Runs after a failed question as well; otherwise one failure would block all later
      // requests.
      this.isAskingForWindow = false;
    }
  }

  openOrCreateWindow(): void {
    const window = this.lastFocusedAppWin;
    if (window) window.showAndFocus();
    else this.createMainWindow();
  }

  /**
   * Switches the one language object that the whole main process shares, then rebuilds what
   * contains its texts. Only the calling window and its children are told, and only if the
   * language's name differs. The menus are rebuilt even for the same name, because the entries may
   * be new.
   */
  changeLang(windowName: string, langName: string, entries: TextTable): void {
    // Compared before `change`, while the object still has the previous language.
    const isChanged = mainLang.name !== langName;
    mainLang.change(langName, entries);
    const window = this.getAppWindow(windowName);
    if (isChanged && window) {
      for (const target of [window, ...window.allChildWindows]) target.changeLang(langName);
    }
    console.log(`>> TavrixApp: change lang to ${langName}.`);
    app.setName(mainLang.string("app.title", mainConfig.pkg.displayName));
    this.buildAppMenu();
    this.setAboutPanel();
    this.createDockMenu();
    for (const owner of this.appWindowMap.values()) {
      // A menu keeps the texts it was built with, so each existing tray gets a new one, including
      // those of other main windows.
      owner.tray?.setContextMenu(buildTrayMenu(owner, () => this.createMainWindow()));
    }
  }

  /** Called when a main window's page has rendered its interface, also after a reload. */
  handleMainWinUIReady(windowName: string, config: ConfigOverrides): void {
    // The flag is set after the setup, so a setup that throws is tried again when the next page
    // reports. The tray follows the setup and can thus use the updated config.
    if (!this.firstMainWindowReady) {
      this.handleFirstMainWinUIReady(config);
      this.firstMainWindowReady = true;
    }
    this.getAppWindow(windowName)?.buildTray();
    console.log(">> TavrixApp: main window ui ready");
  }

  handleFirstMainWinUIReady(config: ConfigOverrides): void {
    // Comes first, because the identifier, the about panel and the menus below read from
    // `mainConfig`.
    updateConfig(config, mainConfig);
    if (isWindows) {
      const id = `${applicationIdPrefix}.${mainConfig.pkg.name || "tavrix"}`;
      // Windows groups taskbar buttons and assigns notifications by this identifier.
      app.setAppUserModelId(id);
      console.log(`>> TavrixApp: set AppUserModelId to ${id}.`);
    }
    this.setAboutPanel();
    this.buildAppMenu();
    this.createDockMenu();
    // `unref` keeps this pending timer from holding the process open.
    setTimeout(() => this.prepareScreenshots(), PREPARE_CAPTURE_DELAY).unref();
  }

  /** Creates the overlays in advance, so that the first screenshot is as fast as later ones. */
  private async prepareScreenshots(): Promise<void> {
    // The last window may have been closed during the delay, and the program is then already
    // quitting.
    if (this.appWindowMap.size === 0) return;
    try {
      const count = await this.screenCapture.prepareCaptureWindows();
      console.log(`>> TavrixApp: Preloaded ${count} screenshot windows.`);
      this.screenCapture.startCaptureProgram();
    } catch (error) {
      // The timer that starts this method doesn't handle its promise, so errors have to end here.
      // The program goes on without prepared overlays.
      console.error(">> TavrixApp: cannot prepare screenshots", error);
    }
  }

  /**
   * Closes the caller's own window or one of its child windows. Returns whether there is one of
   * that name.
   */
  closeWindow(caller: BrowserWindow, name: string, destroy = false): boolean {
    const window = this.getAppWindowOrChildWindow(caller, name);
    if (destroy) window?.closeAndDestroy();
    else window?.close();
    // True means that the window was found, not that it is closed: main windows are created with
    // `closeConfirm`, and `close` is only a request.
    return window !== null;
  }

  hideAllWindows(): void {
    for (const window of this.appWindowMap.values()) {
      for (const child of window.allChildWindows) child.hide();
      window.hide();
    }
    console.log(">> TavrixApp: hide all windows.");
  }

  closeAndDestroyAllWindows(): void {
    // Iterates over a copy, because closing a window can remove it from the map through
    // `handleAppWindowClosed` during the loop.
    for (const window of [...this.appWindowMap.values()]) window.closeAndDestroy();
    this.appWindowMap.clear();
    this.screenCapture.hideWindows(true);
    for (const window of BrowserWindow.getAllWindows()) {
      // `destroy` skips the close event, which suits windows that can't be closed in the normal
      // way. `isDestroyed` is asked first, since other methods of a destroyed window throw.
      if (!window.isDestroyed() && !window.isClosable()) window.destroy();
    }
    console.log(">> TavrixApp: close all windows.");
  }

  handleAppWindowClosed(window: AppWindow): void {
    this.appWindowMap.delete(window.name);
    // Applies on macOS too: closing the last main window ends the program. With two windows open,
    // the first closing leaves a size of 1 and nothing more happens.
    if (this.appWindowMap.size === 0) void this.quit();
  }

  /**
   * Tells the whole family of the closed child, so siblings learn of it as well as the parent. If
   * the parent has left the map already, there is nobody to tell.
   */
  handleAppChildWindowClosed(child: AppChildWindow): void {
    const parent = this.getAppWindow(child.parentWinName);
    if (!parent) return;
    for (const window of [parent, ...parent.allChildWindows]) {
      window.sendToRenderer(remoteEvents.EVENT_CHILD_WINDOW_CLOSED, child.name);
    }
  }

  /**
   * Ends the program. Calls can overlap, because destroying the last window calls it again; the
   * second call then finds nothing left to close.
   */
  async quit(task?: QuitTask): Promise<void> {
    console.log(">> TavrixApp: quit begin.");
    // The windows disappear at once, although the waits below take one second, or three with a
    // task.
    this.hideAllWindows();
    try {
      // A failure here is only logged, so that it can't stop the quitting.
      globalShortcut.unregisterAll();
    } catch (error) {
      console.error(">> Unregiest global shortcut error", error);
    }
    if (task) {
      console.log(">> TavrixApp: quit task begin", task);
      startQuitTask(task);
      // A fixed time, not the end of the task: the started program gets two seconds whether it
      // needs them or not.
      await wait(QUIT_TASK_TIME);
      console.log(">> TavrixApp: quit task finish");
    }
    this.closeAndDestroyAllWindows();
    // Has to lie between closing the windows and `app.quit`, or the process could end before the
    // storage is written.
    await wait(QUIT_TIME);
    app.quit();
    console.log(">> TavrixApp: quit finish.");
    const remaining = BrowserWindow.getAllWindows();
    if (remaining.length > 0) {
      console.log(`>> TavrixApp: ${remaining.length} windows remain`);
      for (const window of remaining) console.log(`   ${window.id}: ${window.getTitle()}`);
    }
  }

  createDockMenu(): void {
    if (!isMac) return;
    const template = buildDockMenuTemplate(mainLang, {
      createMainWindow: () => this.createMainWindow(),
    });
    app.dock?.setMenu(Menu.buildFromTemplate(template));
    console.log(">> TavrixApp: created dock menu.");
  }

  /**
   * The labels are fixed when the menu is built, hence the rebuild after a language change. The
   * actions look up their window when they are clicked, so a change of focus needs no rebuild.
   */
  buildAppMenu(): void {
    if (!isMac) return;
    const { displayName, homepage } = mainConfig.pkg;
    const template = buildAppMenuTemplate(
      { lang: mainLang, displayName, homepage, communityAddress },
      {
        createMainWindow: () => this.createMainWindow(),
        quit: () => this.quit(),
        // Reload also reaches a focused child window, while full screen and the developer tools
        // below act on main windows only.
        reload: () =>
          this.getLastFocusedWindow({ includeChildWindow: true })?.nativeWindow?.reload(),
        toggleFullscreen: () => {
          const window = this.lastFocusedAppWin?.nativeWindow;
          window?.setFullScreen(!window.isFullScreen());
        },
        toggleDeveloperTool: () =>
          this.lastFocusedAppWin?.nativeWindow?.webContents.toggleDevTools(),
        openAddress: (address) => {
          // Every answer other than "open" leaves the click without effect.
          if (chooseExternalAction(address, "application") === "open") shell.openExternal(address);
        },
      },
    );
    Menu.setApplicationMenu(Menu.buildFromTemplate(template));
    console.log(">> TavrixApp: build application menu.");
  }

  /**
   * The name is a translated text, so this has to run again after each language change.
   */
  setAboutPanel(): void {
    const name = mainLang.string("app.name", undefined);
    app.setAboutPanelOptions(describeAboutPanel(name, mainConfig.pkg));
    console.log(">> TavrixApp: set about panel.");
  }

  buildMainWindowTray(window: AppWindow): BuiltTray {
    return buildMainWindowTray(window, () => this.createMainWindow());
  }

  private bindAppEvents(): void {
    // Listening to this event turns off Electron's default of quitting by itself, so the handler
    // has to call `quit`. It can overlap with the call from `handleAppWindowClosed`.
    app.on("window-all-closed", () => {
      console.log(">> TavrixApp: window-all-closed");
      this.quit().catch((error) => {
        console.error(">> TavrixApp: Quit failed when window all closed", error);
      });
    });
    app.on("will-quit", () => console.log(">> ShellApp: will quit"));
    app.on("quit", () => console.log(">> ShellApp: quit"));
    app.on("activate", () => {
      // macOS also activates a program that it starts.
      if (!this.isReady) return;
      this.openOrCreateWindow();
      this.buildAppMenu();
      console.log(">> ShellApp: activate");
    });
    app.on("web-contents-created", (_event, contents) => {
      const type = contents.getType();
      console.log(`>> ShellApp: web-contents-created: [${type}] ${contents.getURL()}`);
      // The event comes for the pages of ordinary windows as well; only embedded ones have the
      // type "webview".
      if (type === "webview") handleEmbeddedPageCreated(contents);
    });
  }
}

/** During development the window covers the left half of the screen, beside the editor. */
function getDevelopmentBounds(): { x: number; y: number; width: number; height: number } {
  // The work area leaves out the taskbar or dock. A width of 1920 gives a window of 960, while
  // 2560 would give 1280 and is limited to 1000.
  const { x, y, width, height } = screen.getPrimaryDisplay().workArea;
  return { x, y, width: Math.min(1000, Math.floor(width / 2)), height };
}
