/** The `app` module: start, single instance, quitting and paths. */
import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { join } from "node:path";
import type * as Electron from "electron";
import { createCancellableEvent } from "./cancellable-event";
import type { Calls } from "./electron-types";
import { engine } from "./engine/engine";
import { appendSwitch } from "./engine/program";
import { InstanceLock, type SecondLaunch } from "./instance-lock";
import { nameBrowserLocale, readSystemLocale } from "./locale";
import { applicationFolder, getPath, manifest, packagedName, setPath } from "./paths";
import { windowList } from "./window-list";
import { x11 } from "./x11/client";

/**
 * `quit` asks the listeners and windows and then calls `exit`, which stops the engine and ends the
 * process. `#isQuitting` is taken back when one of them refuses, while `#isExiting` is final.
 * Signals go straight to `exit`, so no window can hold them up.
 */
class App extends EventEmitter {
  #name = packagedName;
  #isReady = false;
  #isQuitting = false;
  #isExiting = false;
  #lock: InstanceLock | null = null;
  /** A launch that arrived while the program was already quitting. */
  #nextLaunch: SecondLaunch | null = null;
  readonly #ready: Promise<void>;
  readonly commandLine = { appendSwitch } satisfies Pick<Electron.CommandLine, "appendSwitch">;

  constructor() {
    super();
    this.#ready = new Promise((resolve) => {
      // Lets the code that is running now finish first, so that it can still add a listener for
      // "ready".
      setImmediate(() => {
        // After such an early exit `whenReady` stays pending, and the code that waits for it
        // doesn't run.
        if (this.#isExiting) return;
        // Started in advance, because every window needs it.
        x11.start();
        // Set before the event, so that `isReady` is already true for its listeners.
        this.#isReady = true;
        this.emit("ready", {}, {});
        resolve();
      });
    });
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
      process.on(signal, () => this.exit(0));
    // The process that reads the output may end first.
    for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
    // With this listener Node no longer ends the process after an uncaught exception. Before
    // "ready" it is ended by hand, because a program that failed to start would otherwise linger
    // without a window.
    process.on("uncaughtException", (error) => {
      console.error("Uncaught exception in the main process:", error);
      if (!this.#isReady) process.exit(1);
    });
    process.on("unhandledRejection", (error) => {
      console.error("Unhandled rejection in the main process:", error);
    });
    // Also covers a direct `process.exit`. After `exit` the lock is released a second time here,
    // so `release` has to allow that.
    process.on("exit", () => this.#lock?.release());
  }

  whenReady = (): Promise<void> => this.#ready;
  isReady = (): boolean => this.#isReady;

  requestSingleInstanceLock(additionalData: unknown = null): boolean {
    // The folder is read at the first call, so `setPath("userData", ...)` has to come earlier to
    // affect the lock.
    this.#lock ??= new InstanceLock(join(getPath("userData"), "instance"));
    return this.#lock.take((launch) => {
      // While exiting there is no one left to handle the event. One launch is remembered, and a
      // later one replaces it.
      if (this.#isExiting) this.#nextLaunch = launch;
      else this.emit("second-instance", {}, launch.args, launch.folder, launch.data);
    }, additionalData);
  }

  hasSingleInstanceLock = (): boolean => this.#lock?.isHeld ?? false;

  getName = (): string => this.#name;
  setName(name: string): void {
    this.#name = name;
  }
  getVersion = (): string => manifest.version ?? "";
  getAppPath = (): string => applicationFolder;
  getPath = (name: string): string => getPath(name);
  setPath = (name: string, path: string): void => setPath(name, path);
  getLocale = (): string => nameBrowserLocale(this.getSystemLocale());
  getSystemLocale = (): string => readSystemLocale(process.env);

  // Electron doesn't support login items on Linux.
  setLoginItemSettings(_settings: Electron.Settings): void {}
  getLoginItemSettings = (_options?: Electron.LoginItemSettingsOptions) => ({
    openAtLogin: false,
    openAsHidden: false,
    wasOpenedAtLogin: false,
    wasOpenedAsHidden: false,
    restoreState: false,
    executableWillLaunchAtLogin: false,
    launchItems: [],
  });

  // Nothing opens this panel on Linux.
  setAboutPanelOptions(_options: Electron.AboutPanelOptionsOptions): void {}

  /** Closes all windows and ends, unless a window refuses to close. */
  quit(): void {
    if (this.#isQuitting || this.#isExiting) return;
    const beforeQuit = createCancellableEvent({});
    this.emit("before-quit", beforeQuit);
    if (beforeQuit.defaultPrevented) return;
    // Set before the windows close, so that `handleAllWindowsClosed` neither emits its event nor
    // quits a second time.
    this.#isQuitting = true;
    for (const window of windowList.all) window.close();
    const willQuit = createCancellableEvent({});
    // The windows are counted right after `close`, so this relies on closed ones having left the
    // list by then.
    if (windowList.all.length === 0) this.emit("will-quit", willQuit);
    if (windowList.all.length > 0 || willQuit.defaultPrevented) {
      // A window or listener has refused, and a later `quit` must be able to try again.
      this.#isQuitting = false;
      return;
    }
    this.exit(0);
  }

  /** Ends without asking, but waits until the browser has written its data. */
  exit(code = 0): void {
    if (this.#isExiting) return;
    // Set before the event, so that a listener of "quit" that calls `exit` or `quit` changes
    // nothing.
    this.#isExiting = true;
    this.emit("quit", {}, code);
    // `finally` ends the process even if the engine fails to stop.
    engine.stop().finally(() => {
      this.#makeRoom();
      process.exit(code);
    });
  }

  /** Releases the instance lock and starts the launch that was refused while quitting. */
  #makeRoom() {
    // Has to happen before the launch below, as the new process would otherwise find the lock
    // taken.
    this.#lock?.release();
    if (!this.#nextLaunch) return;
    const { args, folder } = this.#nextLaunch;
    const [program = process.execPath, ...rest] = args;
    // Its own process group and unshared streams let the new process outlive this one.
    const options = { cwd: folder, detached: true, stdio: "ignore" } as const;
    spawn(program, [...process.execArgv, ...rest], options).unref();
  }

  handleAllWindowsClosed(): void {
    if (this.#isQuitting || this.#isExiting) return;
    // `emit` returns true if there is a listener, which then decides whether the program goes on.
    // Without one, the program quits.
    if (!this.emit("window-all-closed")) this.quit();
  }
}

export const app = new App() satisfies Calls<
  Pick<
    Electron.App,
    | "exit"
    | "getAppPath"
    | "getLocale"
    | "getLoginItemSettings"
    | "getName"
    | "getPath"
    | "getVersion"
    | "hasSingleInstanceLock"
    | "isReady"
    | "quit"
    | "requestSingleInstanceLock"
    | "setAboutPanelOptions"
    | "setLoginItemSettings"
    | "setName"
    | "setPath"
    | "whenReady"
  >
>;
