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
  /** Members of build-in/config.json, such as `ui`. */
  config?: Record<string, unknown>;
  /** Starts again where another application left off: same folders, same display. */
  after?: Application;
  windowManager?: boolean;
  /** Sets up the display before the application sees it. */
  prepareDisplay?(name: string): Promise<void>;
}

export interface Application {
  readonly folder: string;
  readonly display: string;
  readonly process: ChildProcess;
  /** Everything that the main process has written so far. */
  log(): string;
  /** The page of the window with this name, once it is there. */
  page(name?: string): Promise<Page>;
  /** The page of the message box that asks something, once it is there. */
  messageBox(): Promise<Page>;
  /** Presses this button of the next message box, and waits until the box has gone. */
  answer(button: string | RegExp, options?: { remember?: boolean }): Promise<void>;
  /** Launches the program a second time beside this one and gives its exit status. */
  launchAgain(args?: string[]): Promise<number | null>;
  /** Resolves with the exit status when the program has ended by itself. */
  ended(): Promise<number | null>;
  /** Ends what is left of it and removes its folders. */
  stop(): Promise<void>;
}

export async function waitFor<T>(
  what: string,
  look: () => T | Promise<T>,
  patience = 20_000,
): Promise<NonNullable<T>> {
  const end = Date.now() + patience;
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

/** An overlay for screenshots has no name either; its address comes a moment after the page. */
const isMessageBox = async (page: Page): Promise<boolean> =>
  readWindowName(page) === null &&
  (await page.locator("button").count()) > 0 &&
  !page.url().includes("/screenshot/index.html");

/** Starts the built application with a display, user-data folder and temporary folder of its own. */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const { after, args = [] } = options;
  const folder = after?.folder ?? mkdtempSync(join(tmpdir(), "tavrix-test-"));
  const ownDisplay = after ? null : await openDisplay({ windowManager: options.windowManager });
  const display = after?.display ?? ownDisplay?.name ?? "";
  await options.prepareDisplay?.(display);
  const { program, buildIn } = await layOutInstallation(join(folder, "installation"));
  if (options.config) writeFileSync(join(buildIn, "config.json"), JSON.stringify(options.config));

  const home = join(folder, "home");
  const temporary = join(folder, "tmp");
  for (const path of [home, temporary]) mkdirSync(path, { recursive: true });
  const env = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: join(home, ".config"),
    XDG_CACHE_HOME: join(home, ".cache"),
    TMPDIR: temporary,
    DISPLAY: display,
    DBUS_SESSION_BUS_ADDRESS: "disabled:",
    TAVRIX_NODE: process.execPath,
    TAVRIX_DEVTOOLS_PORT: "0",
    ...options.env,
  };
  const portFile = join(home, ".config", "tavrix", "engine", "DevToolsActivePort");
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
    return browser;
  };

  const findPage = async (what: string, accept: (page: Page) => boolean | Promise<boolean>) => {
    const connected = await connect();
    return waitFor(what, async () => {
      for (const page of connected.contexts().flatMap((context) => context.pages())) {
        // A page that is closing has no answer.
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
      // The answer to the click may go down with the page.
      const pressed = press.catch(async () => {
        if (!box.isClosed()) throw new Error(`It asks: ${await box.innerText("body")}`);
      });
      // Longer than the click may take: what went wrong there says more.
      await Promise.all([box.waitForEvent("close", { timeout: 60_000 }), pressed]);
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
      // The browser's reporter of crashes outlives it for a moment, and writes there.
      rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}
