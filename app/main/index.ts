/**
 * Entry point of the main process: creates the application object and opens the first main window.
 */
import { app, Menu, session } from "electron";
import "@/utils/debug";
import { PERF_MARK } from "@/utils/perf";
import { TavrixApp } from "./application";
import { bindDesktopServiceChannels } from "./channels/desktop-services";
import { bindScreenshotChannels } from "./channels/screenshot";
import { keepChatFilesApart } from "./chat-files";
import { openServersToOwnPages } from "./cross-origin";
import { explainFolderTrouble, findFolderTrouble } from "./data-folder";
import { bindLocalChannels } from "./local";
import { maskConsole } from "./logging";
import { connectHarness } from "./perf/harness";
import { limitPermissions } from "./permissions";
import { isLinux, isMac, macQuit } from "./platform";
import { sendOwnLogins } from "./session-cookie";

/** Seconds after the start in which a second launch counts as part of the same double click. */
const LAUNCH_TIME = 5;

function handleSecondLaunch(application: TavrixApp): void {
  if (!isLinux) {
    application.openOrCreateWindow();
    return;
  }
  const uptime = process.uptime();
  console.log(">> ShellApp: second-instance.", uptime);
  if (uptime > LAUNCH_TIME) void application.requestCreateMainWindow();
}

const exit = (): void => app.exit(0);

/** No questions when the program is ended from outside, for example when the desktop session ends. */
function exitOnSignals(): void {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.off(signal, exit).on(signal, exit);
  }
}

function start(): void {
  maskConsole();
  const trouble = findFolderTrouble(app.getPath("userData"));
  if (trouble) {
    void explainFolderTrouble(trouble);
    return;
  }
  connectHarness(() => application.lastFocusedAppWin);
  PERF_MARK("boot");
  // Otherwise, Chromium writes the local storage of pages up to minutes later. It would lose accounts,
  // settings and themes if the desktop session ends before.
  app.commandLine.appendSwitch("enable-aggressive-domstorage-flushing");
  // Date fields use the page's language instead of the system's. Otherwise, "01/02" in a Vietnamese
  // window could mean the second of January.
  app.commandLine.appendSwitch("enable-blink-features", "LangAttributeAwareFormControlUI");
  if (isMac) {
    app.on("before-quit", () => {
      macQuit.isRequested = true;
    });
  } else {
    // Windows without a frame have no menu bar, but the keys of Electron's default menu would work.
    Menu.setApplicationMenu(null);
  }
  const application = new TavrixApp();

  if (!app.requestSingleInstanceLock()) {
    app.quit();
    process.exit(0);
  }
  // Web pages from chats have a session of their own.
  app.on("session-created", limitPermissions);
  app.on("second-instance", () => handleSecondLaunch(application));
  app.on("ready", () => {
    console.log(">> ShellApp: ready.");
    PERF_MARK("ready");
    // While starting, Electron has replaced these handlers by its own, which close the windows.
    exitOnSignals();
    openServersToOwnPages(session.defaultSession);
    keepChatFilesApart(session.defaultSession);
    sendOwnLogins(session.defaultSession, application);
    limitPermissions(session.defaultSession);
    application.ready();
  });
  app
    .whenReady()
    .then(() => {
      bindLocalChannels(application);
      bindDesktopServiceChannels(application);
      bindScreenshotChannels(application);
    })
    .catch((error) => console.error(">> ShellApp: cannot offer all desktop services", error));
  exitOnSignals();
}

start();
