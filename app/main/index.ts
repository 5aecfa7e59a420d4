/** The program's first script: brings up the application object, then the first main window. */
import { app } from "electron";
import { PERF_MARK } from "@/utils/perf";
import { TavrixApp } from "./application";
import { isLinux, isMac, macQuit } from "./platform";

/** A second launch this soon after the first is the same double click. */
const LAUNCH_TIME = 5;

function start(): void {
  PERF_MARK("boot");
  if (isMac) {
    app.on("before-quit", () => {
      macQuit.isRequested = true;
    });
  }
  const application = new TavrixApp();

  if (!app.requestSingleInstanceLock()) {
    app.quit();
    process.exit(0);
  }
  app.on("second-instance", () => {
    if (!isLinux) {
      application.openOrCreateWindow();
      return;
    }
    const uptime = process.uptime();
    console.log(`>> ShellApp: second-instance. ${uptime}`);
    if (uptime > LAUNCH_TIME) void application.requestCreateMainWindow();
  });
  app.on("ready", () => {
    console.log(">> ShellApp: ready.");
    application.ready();
  });
}

start();
