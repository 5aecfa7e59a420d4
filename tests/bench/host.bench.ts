/*
 * Compares the application with the browser it runs on, and checks that closed child windows leave
 * neither processes nor much memory behind. For the first test, both programs are started, load
 * one page and are ended again, all within the measured time. The second test keeps one
 * application running, takes its numbers after a few windows and compares them with those after a
 * hundred more. All tests share one prepared application and one temporary folder.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { browserArguments, findBrowser, writePreferences } from "@host/engine/program";
import { prepareApplication, type TestApplication, waitUntil } from "@host/testing/application";
import { afterAll, beforeAll, expect, test } from "vitest";
import { compare } from "./ratio";

let application: TestApplication;
let folder = "";
beforeAll(async () => {
  application = await prepareApplication();
  folder = mkdtempSync(join(tmpdir(), "host-bench-"));
});
afterAll(async () => {
  await application?.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Starts the browser alone and waits until an empty page has loaded. */
async function startBrowser(): Promise<void> {
  const page = join(folder, "empty.html");
  const profile = join(folder, "profile");
  writeFileSync(page, "<!doctype html>");
  writePreferences(profile);
  const args = browserArguments(profile, "empty", pathToFileURL(page).href);
  const browser = spawn(findBrowser(), args, {
    env: { ...process.env, DISPLAY: application.display },
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  // The browser reads from descriptor 3 and writes to descriptor 4, so the test's output comes
  // first here.
  const [, , , output, input] = browser.stdio;
  const send = (method: string, params: object = {}, sessionId?: string) => {
    // A zero byte ends each message on the pipe. The id can stay 1, because no answer is matched
    // to its request.
    if (output && "write" in output)
      output.write(`${JSON.stringify({ id: 1, method, params, sessionId })}\0`);
  };
  const loaded = new Promise<void>((resolve) => {
    input?.on("data", (data) => {
      // The pattern finds the session in the message that reports an attached target.
      const sessionId = /"sessionId":"(\w+)","targetInfo"/.exec(String(data))?.[1];
      if (sessionId) {
        send("Page.enable", {}, sessionId);
        // The target was held at its start, so page events are switched on before it runs. In the
        // other order, the load could be over before anyone listens.
        send("Runtime.runIfWaitingForDebugger", {}, sessionId);
      }
      if (String(data).includes("Page.loadEventFired")) resolve();
    });
  });
  send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  await loaded;
  send("Browser.close");
  await once(browser, "exit");
}

async function startApplication(): Promise<void> {
  const app = await application.start();
  await app.run(async ({ BrowserWindow }, url) => {
    const window = new BrowserWindow({ frame: false });
    await window.loadURL(url);
    await window.webContents.executeJavaScript("bridge.ipcRenderer.sendSync('nothing')");
  }, application.pageUrl("?WIN_NAME=main-1"));
  // The end counts as well, just as the baseline waits for the browser's exit.
  app.process.kill("SIGTERM");
  await app.ended;
}

test("a start takes hardly longer than that of the browser", async () => {
  await compare({
    name: "start and end of the program beside an empty page in the browser",
    baseline: startBrowser,
    subject: startApplication,
    atMost: 1.5,
  });
});

test("a hundred child windows leave nothing in memory", async () => {
  const app = await application.start();
  const url = application.pageUrl("?WIN_NAME=");
  await app.run(
    async ({ BrowserWindow }, page) => new BrowserWindow({ show: false }).loadURL(page),
    `${url}main-1`,
  );
  // Opens the windows one after another and destroys each once it has loaded. It returns the
  // number of remaining web contents, which is 1 if just the main window is left.
  const openChildren = (count: number) =>
    app.run(
      async ({ BrowserWindow, webContents }, page, children) => {
        const [main] = BrowserWindow.getAllWindows();
        for (let child = 0; child < children; child++) {
          // The listener is set before the script runs, so the new window can't be missed.
          const created = new Promise<Electron.BrowserWindow>((resolve) =>
            main?.webContents.once("did-create-window", resolve),
          );
          // The void operator drops the window object that open returns, so the script has no
          // result that would have to be sent back to the main process.
          await main?.webContents.executeJavaScript(
            `void open(${JSON.stringify(page + child)}, "", "width=300")`,
          );
          const window = await created;
          await new Promise<void>((resolve) =>
            window.webContents.once("did-finish-load", () => resolve()),
          );
          window.destroy();
        }
        return webContents.getAllWebContents().length;
      },
      `${url}child-`,
      count,
    );
  const countProcesses = () =>
    readdirSync("/proc").filter((pid) => {
      try {
        // Processes are recognized by the user data folder in their command line. Reading fails
        // for entries of /proc that aren't processes and for processes that have just ended, and
        // neither is counted.
        return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(application.userData);
      } catch {
        return false;
      }
    }).length;
  const readMemory = () => app.run(() => process.memoryUsage().rss);

  // Five windows come first, so that whatever is loaded once is already part of the base numbers.
  await openChildren(5);
  const [processes, memory] = [countProcesses(), await readMemory()];
  expect(await openChildren(100)).toBe(1);
  // Processes end some time after their windows, so the count is repeated until it is back at the
  // base.
  await waitUntil("the end of their processes", () => countProcesses() <= processes);
  // The limit of 50 MB for a hundred windows leaves about 500 kB for each.
  expect((await readMemory()) - memory).toBeLessThan(50e6);
  expect(app.log()).not.toMatch(/MaxListeners|error/i);
});
