import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { spawnBound } from "@root/scripts/children.mjs";
import { openDisplay } from "@root/scripts/display.mjs";
import { layOutInstallation } from "@root/scripts/run-folder.mjs";
import { type Browser, chromium, type Page } from "playwright-core";

export interface ApplicationOptions {
  args?: string[];
  env?: Record<string, string>;
  /** Content of build-in/config.json. */
  config?: Record<string, unknown>;
  /** Uses the folders and the display of an earlier application. */
  after?: Application;
  /** Runs before the application starts. */
  prepareDisplay?(name: string): Promise<void>;
}

export interface Application {
  readonly folder: string;
  readonly display: string;
  readonly process: ChildProcess;
  /** The output of the main process so far. */
  log(): string;
  /** Waits for the page of the window with this name. */
  page(name?: string): Promise<Page>;
  /** Waits for the page of a message box. */
  messageBox(): Promise<Page>;
  /** Clicks a button of the next message box and waits until the box has closed. */
  answer(button: string | RegExp, options?: { remember?: boolean }): Promise<void>;
  /** Starts the program a second time and returns the exit status of that process. */
  launchAgain(args?: string[]): Promise<number | null>;
  /** Waits until the program ends by itself. Resolves with its exit status. */
  ended(): Promise<number | null>;
  /** Ends the program and removes its folders. */
  stop(): Promise<void>;
}

/** In milliseconds. Ends before the test does, so that the message says what is missing. */
const PATIENCE = 120_000;

export async function waitFor<T>(
  what: string,
  look: () => T | Promise<T>,
): Promise<NonNullable<T>> {
  const end = Date.now() + PATIENCE;
  for (;;) {
    const found = await look();
    if (found) return found as NonNullable<T>;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}.`);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

function readWindowName(page: Page): string | null {
  return URL.canParse(page.url()) ? new URL(page.url()).searchParams.get("WIN_NAME") : null;
}

/**
 * Message boxes have no window name, and neither do screenshot overlays, whose address comes late.
 */
const isMessageBox = async (page: Page): Promise<boolean> =>
  readWindowName(page) === null &&
  (await page.locator("button").count()) > 0 &&
  !page.url().includes("/screenshot/index.html");

/** Starts the built application with its own display, user-data folder and temporary folder. */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const { after, args = [] } = options;
  const folder = after?.folder ?? mkdtempSync(join(tmpdir(), "tavrix-test-"));
  const ownDisplay = after ? null : await openDisplay();
  const display = after?.display ?? ownDisplay?.name ?? "";
  await options.prepareDisplay?.(display);
  const { program, buildIn } = await layOutInstallation(join(folder, "installation"));
  if (options.config) writeFileSync(join(buildIn, "config.json"), JSON.stringify(options.config));

  const home = join(folder, "home");
  const temporary = join(folder, "tmp");
  const programs = join(folder, "programs");
  const settings = options.env?.XDG_CONFIG_HOME ?? join(home, ".config");
  for (const path of [home, temporary, programs]) mkdirSync(path, { recursive: true });
  // Cancels all file dialogs: the tests answer file fields themselves.
  writeFileSync(join(programs, "zenity"), "#!/bin/sh\nexit 1\n", { mode: 0o755 });
  const env = {
    ...process.env,
    PATH: `${programs}:${process.env.PATH}`,
    HOME: home,
    XDG_CONFIG_HOME: settings,
    XDG_CACHE_HOME: join(home, ".cache"),
    TMPDIR: temporary,
    DISPLAY: display,
    DBUS_SESSION_BUS_ADDRESS: "disabled:",
    // The tests look for English texts, whatever the language of this machine is.
    LC_ALL: "C.UTF-8",
    TAVRIX_NODE: process.execPath,
    TAVRIX_DEVTOOLS_PORT: "0",
    ...options.env,
  };
  const portFile = join(settings, "tavrix", "engine", "DevToolsActivePort");
  rmSync(portFile, { force: true });

  const child = spawnBound(program, args, { env, stdio: ["ignore", "pipe", "pipe"] });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on("data", (data) => {
      output += data;
    });
  }
  const exit = once(child, "exit").then(([status]) => status as number | null);

  let browser: Browser | null = null;
  const connect = async () => {
    if (browser?.isConnected()) return browser;
    const port = await waitFor("the browser's port", () => {
      if (child.exitCode !== null) throw new Error(`The application has ended:\n${output}`);
      return existsSync(portFile) && readFileSync(portFile, "utf8").split("\n")[0];
    });
    browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    for (const context of browser.contexts()) context.setDefaultTimeout(PATIENCE);
    return browser;
  };

  const findPage = async (what: string, accept: (page: Page) => boolean | Promise<boolean>) => {
    const connected = await connect();
    return waitFor(what, async () => {
      for (const page of connected.contexts().flatMap((context) => context.pages())) {
        // A closing page can't be asked.
        if (await Promise.resolve(accept(page)).catch(() => false)) return page;
      }
      return null;
    });
  };
  const messageBox = () => findPage("a message box", isMessageBox);

  return {
    folder,
    display,
    process: child,
    log: () => output,
    page: (name = "main-1") =>
      findPage(`the window ${name}`, (page) => readWindowName(page) === name),
    messageBox,
    answer: async (button, { remember = false } = {}) => {
      const box = await messageBox();
      if (remember) await box.getByRole("checkbox").check();
      const press = box.getByRole("button", { name: button }).click();
      // The click may fail because the page closes.
      await press.catch(async () => {
        if (!box.isClosed()) throw new Error(`It asks: ${await box.innerText("body")}`);
      });
      if (!box.isClosed()) await box.waitForEvent("close");
    },
    launchAgain: async (moreArgs = []) => {
      const second = spawnBound(program, moreArgs, { env, stdio: "ignore" });
      const [status] = await once(second, "exit");
      return status;
    },
    ended: () => exit,
    stop: async () => {
      if (child.exitCode === null && child.signalCode === null) {
        child.kill("SIGTERM");
        const timer = setTimeout(() => child.kill("SIGKILL"), 5000);
        await exit;
        clearTimeout(timer);
      }
      await browser?.close().catch(() => {});
      if (after) return after.stop();
      await ownDisplay?.stop();
      // The browser's crash reporter runs a moment longer and still writes there.
      rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}
