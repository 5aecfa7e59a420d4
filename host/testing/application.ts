/** Builds and starts a small test application on the host, with its own display and folders. */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { findBrowser } from "@host/engine/program";
import { openDisplay } from "@root/scripts/display.mjs";
import type * as Electron from "electron";
import { build } from "esbuild";

const host = fileURLToPath(new URL("..", import.meta.url));
const pageFile = `<!doctype html>
<html>
  <head><meta charset="utf-8"><title>Little page</title><script src="dist/bridge.js"></script></head>
  <body><a id="link" href="https://example.com/">Link</a><textarea id="text">Text</textarea></body>
</html>`;

const browserWithCamera = "browser-with-camera";

// Bundled CommonJS packages use `require` for Node.js modules.
const requireForPackages =
  'import { createRequire } from "node:module"; const require = createRequire(import.meta.url);';

async function buildApplication(folder: string): Promise<void> {
  const shared = { bundle: true, logLevel: "warning", absWorkingDir: host } as const;
  const dist = join(folder, "dist");
  await Promise.all([
    build({
      ...shared,
      platform: "node",
      target: "node20",
      format: "esm",
      outExtension: { ".js": ".mjs" },
      banner: { js: requireForPackages },
      alias: { electron: join(host, "index.ts") },
      entryPoints: { main: "testing/main.ts", "host-x11-worker": "x11/worker.ts" },
      outdir: dist,
      splitting: true,
      sourcemap: true,
    }),
    build({
      ...shared,
      platform: "browser",
      target: "chrome130",
      format: "iife",
      alias: { electron: join(host, "page/index.ts") },
      entryPoints: { bridge: "testing/page.ts", "host-frame": "frame/index.ts" },
      outdir: dist,
    }),
  ]);
  const browser = `#!/bin/sh\nexec "${findBrowser()}" --use-fake-device-for-media-stream "$@"`;
  writeFileSync(join(folder, browserWithCamera), browser, { mode: 0o755 });
  writeFileSync(join(folder, "index.html"), pageFile);
  writeFileSync(join(folder, "package.json"), '{ "name": "little", "version": "1.2.3" }');
}

export interface TestApplication {
  readonly folder: string;
  readonly display: string;
  readonly userData: string;
  /** Null if there is none. */
  readonly windowManager: ChildProcess | null;
  /** For `TAVRIX_BROWSER`: the browser with a pretended camera and microphone. */
  readonly browserWithCamera: string;
  /** Address of the application's page file. */
  pageUrl(query?: string): string;
  start(options?: StartOptions): Promise<RunningApplication>;
  stop(): Promise<void>;
}

export interface StartOptions {
  args?: string[];
  env?: Record<string, string>;
}

export interface RunningApplication {
  readonly process: ChildProcess;
  /**
   * Runs a function in the main process. Its source text is sent there, so it can only use its
   * arguments.
   */
  run<Args extends unknown[], Result>(
    order: (electron: typeof Electron, ...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>>;
  log(): string;
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>;
}

export async function prepareApplication({
  windowManager = true,
}: {
  windowManager?: boolean;
} = {}): Promise<TestApplication> {
  const folder = mkdtempSync(join(tmpdir(), "tavrix-host-"));
  // Contains characters that need escaping in URLs.
  const application = join(folder, "An #app 应用");
  const config = join(folder, "config");
  for (const path of [join(application, "dist"), config]) mkdirSync(path, { recursive: true });
  const [display] = await Promise.all([
    openDisplay({ windowManager, size: "1400x900" }),
    buildApplication(application),
  ]);
  const running = new Set<RunningApplication>();

  const start = async ({ args = [], env = {} }: StartOptions = {}): Promise<RunningApplication> => {
    const child = fork(join(application, "dist", "main.mjs"), args, {
      silent: true,
      execArgv: ["--enable-source-maps"],
      env: {
        ...process.env,
        XDG_CONFIG_HOME: config,
        DISPLAY: display.name,
        DBUS_SESSION_BUS_ADDRESS: "disabled:",
        TAVRIX_APP_PATH: application,
        ...env,
      },
    });
    let output = "";
    for (const stream of [child.stdout, child.stderr])
      stream?.on("data", (data) => {
        output += data;
      });
    const ended = once(child, "exit").then(([status]) => status as number | null);
    let lastId = 0;
    const waiting = new Map<number, (reply: { value?: unknown; error?: string }) => void>();
    const ready = new Promise((resolve) => waiting.set(0, resolve));
    child.on("message", (reply: { id: number; value?: unknown; error?: string }) => {
      waiting.get(reply.id)?.(reply);
      waiting.delete(reply.id);
    });
    const started: RunningApplication = {
      process: child,
      ended,
      log: () => output,
      run: async (order, ...runArgs) => {
        const id = ++lastId;
        const reply = new Promise<{ value?: unknown; error?: string }>((resolve) =>
          waiting.set(id, resolve),
        );
        child.send({ id, code: String(order), args: runArgs });
        const gone = ended.then(() => ({ error: `The application has ended:\n${output}` }));
        const { value, error } = await Promise.race([reply, gone as typeof reply]);
        if (error !== undefined) throw new Error(error);
        return value as never;
      },
    };
    running.add(started);
    ended.then(() => running.delete(started));
    await Promise.race([ready, ended]);
    return started;
  };

  return {
    folder: application,
    display: display.name,
    userData: join(config, "little"),
    windowManager: display.manager,
    browserWithCamera: join(application, browserWithCamera),
    pageUrl: (query = "") => `${pathToFileURL(join(application, "index.html")).href}${query}`,
    start,
    stop: async () => {
      for (const { process: child, ended } of running) {
        child.kill("SIGTERM");
        await ended;
      }
      await display.stop();
      rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}

/**
 * For `executeJavaScript`: resolves when the page has been painted. Before that, the browser ignores
 * clicks and keys.
 */
export const whenPainted = `new Promise((resolve) =>
  new PerformanceObserver(() => resolve()).observe({ type: "paint", buffered: true }))`;

/** Polls until the result is truthy. */
export async function waitUntil<T>(
  what: string,
  ask: () => T | Promise<T>,
): Promise<NonNullable<T>> {
  const end = Date.now() + 30_000;
  for (;;) {
    const answer = await ask();
    if (answer) return answer as NonNullable<T>;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}.`);
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
}
