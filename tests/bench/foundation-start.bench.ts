/*
 * Measures how much longer a page takes to load when it carries the modules of FOUNDATION than
 * when the same bundle sits in a comment. The modules are bundled in memory, written into two HTML
 * files in a temporary folder, and opened in turn in one headless browser through its debugging
 * pipe. A single page session serves every load, so each measured function navigates and waits for
 * the load event before the next one starts.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { pathToFileURL } from "node:url";
import { EngineConnection, type EngineSession } from "@host/engine/connection";
import { findBrowser } from "@host/engine/program";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { compare } from "./ratio";

/** The modules that every page loads first. */
const FOUNDATION = `
  import "@/utils/log";
  import "@/config";
  import "@/core/events";
  import "@/core/commander";
  import "@/core/context-menu";
  import "@/core/local-config";
  import "@/core/db";
  import "@/core/db/datastore";
  import "@/core/db/entity";
  import { initLang } from "@/core/lang";
  await initLang();
`;

/**
 * The first access to local storage takes a page one or two milliseconds. The language is stored
 * there, so the baseline reads it, too.
 */
const EMPTY = `localStorage.getItem("LANG_NAME");`;

/**
 * The flag for the debugging pipe makes the browser talk over file descriptors 3 and 4, so the
 * test's spawn call has to open both as pipes.
 */
const ARGUMENTS = ["--headless=new", "--no-sandbox", "--remote-debugging-pipe", "about:blank"];

/**
 * Opens a page over the application's own debugging connection. Test tools would also read its
 * console, which makes logging slow.
 */
async function openPage({ stdio }: ChildProcess): Promise<EngineSession> {
  const connection = new EngineConnection(stdio[3] as Writable, stdio[4] as Readable);
  const { browser } = connection;
  // The listener is registered before auto-attach is requested, because the event for the page
  // that is already open may arrive before the answer to that request.
  const attached = new Promise<string>((resolve) =>
    browser.once("Target.attachedToTarget", ({ sessionId }) => resolve(sessionId)),
  );
  const filter = [{ type: "page" }];
  await browser.send("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter,
  });
  const page = connection.session(await attached);
  // Page events such as Page.loadEventFired are sent to a session after this call, and the
  // measured functions wait for that event.
  await page.send("Page.enable");
  return page;
}

test("the foundation's share of a page's start", async () => {
  const bundle = await build({
    stdin: { contents: FOUNDATION, resolveDir: process.cwd() },
    bundle: true,
    minify: true,
    format: "esm",
    write: false,
  });
  const code = bundle.outputFiles[0]?.text ?? "";
  const folder = mkdtempSync(join(tmpdir(), "start-bench-"));
  const browser = spawn(findBrowser(), [...ARGUMENTS, `--user-data-dir=${folder}/profile`], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  try {
    const page = await openPage(browser);
    const open = (name: string, script: string) => {
      const file = join(folder, `${name}.html`);
      writeFileSync(
        file,
        `<!doctype html><meta charset="utf-8"><script type="module">${script}</script>`,
      );
      // Both files are written before the measurement. The returned function listens first and
      // navigates second, so a fast load can't slip past it.
      return async () => {
        const loaded = new Promise((resolve) => page.once("Page.loadEventFired", resolve));
        await page.send("Page.navigate", { url: pathToFileURL(file).href });
        await loaded;
      };
    };
    await compare({
      name: "a page with the foundation against an empty one of the same size",
      baseline: open("empty", `${EMPTY}/*${code.replaceAll("*/", "* ")}*/`),
      subject: open("foundation", code.replaceAll("</script", "<\\/script")),
      atMost: 1.1,
      rounds: 101,
    });
    // This reads the page that was loaded last. It passes only if that page ran the foundation,
    // since the bundle is a mere comment in the empty one.
    const { result } = await page.send("Runtime.evaluate", { expression: "$lang.name" });
    expect(result.value).toBe("zh-cn");
  } finally {
    // The browser keeps its profile in the folder, so the folder is removed after the process has
    // ended. The listener comes before the signal so that the exit isn't missed.
    const ended = once(browser, "exit");
    browser.kill();
    await ended;
    rmSync(folder, { recursive: true });
  }
});
