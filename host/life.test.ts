import { spawn } from "node:child_process";
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { findBrowser } from "@host/engine/program";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";

let application: TestApplication;
beforeAll(async () => {
  application = await prepareApplication();
});
afterAll(() => application?.stop());

const openPage = (app: RunningApplication, code = "1") =>
  app.run(
    async ({ BrowserWindow }, url, script) => {
      const window = new BrowserWindow();
      await window.loadURL(url);
      return window.webContents.executeJavaScript(script);
    },
    application.pageUrl("?WIN_NAME=main-1"),
    code,
  );

/** Command lines of processes that use this application's data folder. */
function findLeftovers(): string[] {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .map((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, "utf8");
      } catch {
        return "";
      }
    })
    .filter((command) => command.includes(application.userData));
}

/** The browser itself has to end before the program. Its child processes follow it. */
async function expectNoLeftovers() {
  expect(findLeftovers().filter((command) => !command.includes("--type="))).toEqual([]);
  await waitUntil("the end of the browser", () => findLeftovers().length === 0);
}

test("data that a page stores immediately before quitting is available at the next start", async () => {
  const first = await application.start();
  await openPage(first, "localStorage.setItem('draft', 'unsent')");
  await first.run(({ app }) => setImmediate(() => app.quit()) && undefined);
  expect(await first.ended).toBe(0);
  await expectNoLeftovers();

  const second = await application.start();
  expect(await openPage(second, "localStorage.getItem('draft')")).toBe("unsent");
  await second.run(({ app }) => setImmediate(() => app.exit(3)) && undefined);
  expect(await second.ended).toBe(3);
});

test("a window that stays open prevents quitting", async () => {
  const app = await application.start();
  await openPage(app);
  const events = await app.run(async ({ app, BrowserWindow }) => {
    const seen: string[] = [];
    for (const name of ["before-quit", "will-quit"])
      app.on(name as "before-quit", () => seen.push(name));
    const [window] = BrowserWindow.getAllWindows();
    window?.once("close", (event) => event.preventDefault());
    app.quit();
    return [...seen, window?.isDestroyed()];
  });
  expect(events).toEqual(["before-quit", false]);
  app.process.kill("SIGINT");
  expect(await app.ended).toBe(0);
  await expectNoLeftovers();
});

test("a window can be opened after the last one was closed, also at the same time", async () => {
  const app = await application.start();
  await openPage(app);
  for (const pause of [0, 20, 100, 1000]) {
    const title = await app.run(
      async ({ app, BrowserWindow }, url, time) => {
        app.removeAllListeners("window-all-closed");
        app.on("window-all-closed", () => {});
        for (const window of BrowserWindow.getAllWindows()) window.destroy();
        await new Promise((resolve) => setTimeout(resolve, time));
        const window = new BrowserWindow();
        await window.loadURL(url);
        return window.webContents.executeJavaScript("document.title");
      },
      application.pageUrl("?WIN_NAME=main-1"),
      pause,
    );
    expect(title).toBe("Little page");
  }
  await app.run(({ app }) => setImmediate(() => app.exit(0)) && undefined);
  expect(await app.ended).toBe(0);
  await expectNoLeftovers();
});

test("a window that is being opened is closed when the program ends", async () => {
  const app = await application.start();
  await openPage(app);
  const url = application.pageUrl("?WIN_NAME=main-2");
  await app.run(({ app, BrowserWindow }, address) => {
    new BrowserWindow().loadURL(address).catch(() => {});
    setImmediate(() => app.exit(0));
  }, url);
  expect(await app.ended).toBe(0);
  await waitUntil("the end of the browser", () => findLeftovers().length === 0);
});

test("there is one process per user: a second start notifies the first and exits; a killed one leaves no lock", async () => {
  const take = (app: RunningApplication) =>
    app.run(({ app }) => {
      const launches: unknown[] = [];
      Object.assign(app, { launches });
      app.on("second-instance", (_, args, folder) => launches.push([args.at(-1), folder]));
      return app.requestSingleInstanceLock();
    });
  const first = await application.start();
  expect(await take(first)).toBe(true);
  await openPage(first);
  const second = await application.start({ args: ["--again"] });
  expect(await take(second)).toBe(false);
  const launches = await waitUntil("the news of the second launch", () =>
    first.run(({ app }) => {
      const { launches: seen } = app as unknown as { launches: unknown[] };
      return seen.length > 0 && seen;
    }),
  );
  expect(launches).toEqual([["--again", process.cwd()]]);

  first.process.kill("SIGKILL");
  await first.ended;
  expect(await take(second)).toBe(true);
  await waitUntil("the end of the browser", () => findLeftovers().length === 0);
  expect(statSync(join(application.userData, "instance", "lock")).mode & 0o077).toBe(0);
  expect(await openPage(second, "document.title")).toBe("Little page");
  second.process.kill("SIGTERM");
  await second.ended;
});

test("a start while the program is ending starts a new process", async () => {
  const take = (app: RunningApplication, script: string) =>
    app.run(({ app }, code) => {
      // The command line with which the refused launch is repeated.
      if (code) process.argv.splice(1, process.argv.length, "-e", code);
      return app.requestSingleInstanceLock();
    }, script);
  const trace = join(application.userData, "next launch");
  const [first, second] = [await application.start(), await application.start()];
  expect(await take(first, "")).toBe(true);
  await openPage(first);
  await first.run(({ app }) => setImmediate(() => app.exit(0)) && undefined);
  expect(await take(second, `fs.writeFileSync(${JSON.stringify(trace)}, "")`)).toBe(false);
  await waitUntil("the next program", () => existsSync(trace));
  expect(await first.ended).toBe(0);
  second.process.kill("SIGTERM");
  await second.ended;
});

test("the browser starts when that of a killed program has ended", async () => {
  const browser = join(application.folder, "next-browser");
  const script = `[ -e "$0.allowed" ] && exec "${findBrowser()}" "$@"`;
  writeFileSync(browser, `#!/bin/sh\n${script}`, { mode: 0o755 });
  const ending = 'sleep 1; touch "$0.allowed"; exit';
  spawn("sh", ["-c", ending, browser, `--user-data-dir=${application.userData}/engine`]);
  const app = await application.start({ env: { TAVRIX_BROWSER: browser } });
  expect(await openPage(app, "document.title")).toBe("Little page");
  app.process.kill("SIGTERM");
  await app.ended;
});

test("if the browser has ended, the program exits with a message", async () => {
  const app = await application.start({ env: { TAVRIX_BROWSER: "/nowhere/browser" } });
  await openPage(app).catch(() => {});
  expect(await app.ended).toBe(1);
  expect(app.log()).toContain("/nowhere/browser");
});
