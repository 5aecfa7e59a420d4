/**
 * Runs the installed browser that shows the pages. It starts with the first window and ends with
 * the last one, since it would otherwise add its own tray icon. The next window starts it again.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { isInUse } from "@host/instance-lock";
import { readProgramEnvironment } from "@host/locale";
import { getPath, packagedName } from "@host/paths";
import { x11 } from "@host/x11/client";
import { EngineConnection, type EngineSession } from "./connection";
import { browserArguments, findBrowser, writePreferences } from "./program";
import type { TargetInfo } from "./protocol";

/** A new page, paused until `Runtime.runIfWaitingForDebugger`. */
export interface NewPage {
  target: TargetInfo;
  session: EngineSession;
}

interface Handlers {
  /** Called when the browser has started, before it resumes the first page. */
  onStart(browser: EngineSession): void;
  /** Assigns a new page to a window, or closes it. */
  onPage(page: NewPage): void;
  /** Called when the browser has ended unexpectedly. */
  onLost(message: string): void;
}

/**
 * What the application's pages get without a question. The browser's preferences allow notifications,
 * because these permissions also apply to the web pages inside them.
 */
const permissions = [
  "camera",
  "clipboard-read",
  "clipboard-write",
  "display-capture",
  "local-network-access",
  // Newer browsers have these two in place of the one before.
  "local-network",
  "loopback-network",
  "microphone",
  "persistent-storage",
];

const patience = 10_000;

class Engine {
  #process: ChildProcess | null = null;
  #exit: Promise<unknown> = Promise.resolve();
  #connection: EngineConnection | null = null;
  #isUp: Promise<void> | null = null;
  #isEnding = false;
  #errors = "";
  /** Short-lived browser processes that pass an address to the running browser. */
  readonly #messengers = new Set<ChildProcess>();
  /** Addresses that were passed on, but whose pages haven't appeared yet. */
  readonly #awaited = new Set<string>();
  /** Sessions of all open pages by target id. */
  readonly #pages = new Map<string, EngineSession>();
  #handlers: Handlers | null = null;

  setHandlers(handlers: Handlers): void {
    this.#handlers = handlers;
  }

  get browser(): EngineSession {
    if (!this.#connection) throw new Error("No window has been opened yet.");
    return this.#connection.browser;
  }

  get isRunning(): boolean {
    return this.#process !== null && !this.#isEnding;
  }

  /** Opens a window for the address. Its page is passed to `onPage`. */
  async open(url: string): Promise<void> {
    if (!this.#isUp && !this.#isEnding) {
      this.#isUp = this.#start(url);
      await this.#isUp;
      return;
    }
    await this.#isUp;
    if (this.#isEnding) throw new Error("The program is ending.");
    if (this.#pages.size + this.#awaited.size === 0) {
      // Without pages the browser is about to end and ignores new addresses.
      await this.#close();
      return this.open(url);
    }
    this.#awaited.add(url);
    // A second launch with the same profile passes the address to the running browser.
    const args = [`--user-data-dir=${this.#profile}`, "--test-type", `--app=${url}`];
    if (process.getuid?.() === 0) args.push("--no-sandbox");
    // If the running browser ends meanwhile, this one replaces it. Its pipes end it with this process.
    args.push("--remote-debugging-pipe");
    const messenger = spawn(findBrowser(), args, {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      detached: true,
    });
    messenger.on("error", (error) => console.error("The browser opens no further window:", error));
    messenger.on("exit", () => this.#messengers.delete(messenger));
    messenger.unref();
    this.#messengers.add(messenger);
  }

  get #profile() {
    return join(getPath("userData"), "engine");
  }

  async #start(url: string) {
    try {
      await this.#launch(url);
    } catch (error) {
      // If the browser has ended, its own error message is reported first.
      await this.#exit;
      this.#handlers?.onLost(error instanceof Error ? error.message : String(error));
      throw error;
    }
  }

  async #launch(url: string) {
    const program = findBrowser();
    // The browser of a killed program ends a moment after it. Until then, no other can start.
    for (let tries = 0; tries < 500 && isInUse(this.#profile); tries++) await sleep(20);
    writePreferences(this.#profile);
    // Detached, so that Ctrl+C doesn't end the browser before it has saved its data.
    const child = spawn(program, browserArguments(this.#profile, packagedName, url), {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      env: readProgramEnvironment(),
      detached: true,
    });
    this.#process = child;
    child.on("error", (error) => this.#handlers?.onLost(error.message));
    let hasShownPages = false;
    child.on("exit", (status) => {
      if (this.#isEnding) return;
      if (status === 0 && hasShownPages) this.#beginAnew();
      else this.#handlers?.onLost(this.#errors.trim());
    });
    this.#exit = once(child, "exit").catch(() => {});
    child.stderr?.on("data", (data) => {
      this.#errors = `${this.#errors}${data}`.slice(-2000);
    });
    if (child.pid !== undefined) x11.call("watchEngine", child.pid).catch(() => {});

    const connection = new EngineConnection(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.#connection = connection;
    const { browser } = connection;
    this.#handlers?.onStart(browser);
    const firstPage = new Promise<void>((resolve) => {
      browser.on("Target.attachedToTarget", ({ sessionId, targetInfo: target }) => {
        hasShownPages = true;
        resolve();
        const session = connection.session(sessionId);
        this.#pages.set(target.targetId, session);
        this.#awaited.delete(target.url);
        this.#handlers?.onPage({ target, session });
      });
    });
    browser.on("Target.detachedFromTarget", ({ sessionId }) => connection.forget(sessionId));
    // The browser sends these events on its own session; pass them on to the page's session.
    browser.on("Target.targetInfoChanged", (event) =>
      this.#pages.get(event.targetInfo.targetId)?.handleEvent("Target.targetInfoChanged", event),
    );
    browser.on("Target.targetCrashed", (event) =>
      this.#pages.get(event.targetId)?.handleEvent("Target.targetCrashed", event),
    );
    browser.on("Target.targetDestroyed", (event) => {
      const session = this.#pages.get(event.targetId);
      this.#pages.delete(event.targetId);
      session?.handleEvent("Target.targetDestroyed", event);
    });
    const filter = [{ type: "page" }];
    await Promise.all([
      browser.send("Target.setDiscoverTargets", { discover: true, filter }),
      browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter,
      }),
      ...permissions.map((name) => this.#grant(name)),
      firstPage,
    ]);
  }

  async #grant(name: string) {
    const details = { origin: "file:///", permission: { name }, setting: "granted" };
    // No browser knows all of them.
    await this.browser.send("Browser.setPermission", details).catch(() => {});
  }

  /** Waits for the browser to end. Killing it would lose data that pages have stored recently. */
  async stop(): Promise<void> {
    if (!this.#process || this.#isEnding) return;
    this.#isEnding = true;
    await this.#close();
  }

  /** Restarts the browser if an address was requested while it was ending. */
  #beginAnew() {
    this.#stopMessengers();
    this.#isUp = null;
    const addresses = [...this.#awaited];
    this.#awaited.clear();
    for (const address of addresses) this.open(address).catch(console.error);
  }

  /** A launch that doesn't find a running browser would start one itself. */
  #stopMessengers() {
    for (const messenger of this.#messengers) messenger.kill("SIGKILL");
  }

  async #close() {
    const child = this.#process;
    this.#stopMessengers();
    if (child?.pid === undefined) return;
    this.#connection?.browser.send("Browser.close").catch(() => {});
    const timer = setTimeout(() => child.kill("SIGKILL"), patience);
    await this.#exit;
    clearTimeout(timer);
  }
}

export const engine = new Engine();
