import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { startWebSite, type WebSite } from "@host/testing/web-site";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";

let application: Application;
let site: WebSite;
let page: Page;

async function start(after?: Application): Promise<void> {
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank" };
  application = await startApplication({ env, ...(after && { after }) });
  page = await application.page();
  await page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });
}

beforeAll(async () => {
  site = await startWebSite({
    "/data": { body: "3", headers: { "Access-Control-Allow-Origin": "*" } },
    "/": {
      body: `<!doctype html><script nonce="a">alert("a b/中"); answer = String(confirm("?"));</script>`,
      headers: { "Content-Security-Policy": "script-src 'nonce-a'; frame-ancestors 'none'" },
    },
  });
  await start();
});
afterAll(async () => {
  await application?.stop();
  site?.stop();
});

type Webview = HTMLWebViewElement & HTMLElement;

test("a web page is embedded with its bridge, and its dialogs are reported as requests for windows", async () => {
  const result = await page.evaluate(async (src) => {
    const requested = new Promise((resolve) => {
      shellAPI.ipc.on["webview-new-window"]((_event, id, { url }) => resolve([id, url]));
    });
    const view = document.createElement("webview") as unknown as Webview;
    // The main process decides about these.
    for (const name of ["nodeintegration", "preload"]) view.setAttribute(name, "file:///none.js");
    const loaded = new Promise((resolve) => view.addEventListener("did-finish-load", resolve));
    view.src = src;
    document.body.append(view);
    await loaded;
    const answer = await view.executeJavaScript("[answer, typeof require, typeof shellAPI]");
    const request = await requested;
    return { answer, request, id: view.getWebContentsId() };
  }, site.origin);
  expect(result).toEqual({
    answer: ["undefined", "undefined", "undefined"],
    request: [result.id, "krt://webview/alert/a%20b%2F%E4%B8%AD"],
    id: expect.any(Number),
  });
});

test("an app's script runs at each load before the page's own, without further rights", async () => {
  const file = join(await page.evaluate(() => shellAPI.getPath("userData")), "start.js");
  const embed = (script: string) => {
    writeFileSync(file, script);
    return page.evaluate(
      async ([src = "", preload = ""]) => {
        const view = document.createElement("webview") as unknown as Webview;
        const load = () =>
          new Promise((resolve) =>
            view.addEventListener("did-stop-loading", resolve, { once: true }),
          );
        const loaded = load();
        view.setAttribute("preload", preload);
        view.src = src;
        document.body.append(view);
        await loaded;
        const reloaded = load();
        view.reload();
        await reloaded;
        const found = await view.executeJavaScript("[answer, globalThis.found]");
        view.remove();
        return found;
      },
      [site.origin, pathToFileURL(file).href],
    );
  };
  const script = `found = [typeof answer, typeof require, typeof process, typeof shellAPI];
    confirm = () => "mine" // no semicolon`;
  expect(await embed(script)).toEqual(["mine", Array(4).fill("undefined")]);
  // It can't leave its function.
  expect(await embed("}; found = typeof require; {")).toEqual(["undefined", null]);
  await expect.poll(() => application.log()).toContain("start script of an app can't be used");
});

test("local files can't be embedded", async () => {
  await page.evaluate(() => {
    const view = document.createElement("webview") as unknown as Webview;
    view.src = location.href;
    document.body.append(view);
  });
  await expect.poll(() => application.log()).toContain("Refused to embed");
});

const NOTES = `<!doctype html><title>Notes</title><link rel="stylesheet" href="notes.css">
  <img src="notes.svg"><a href="https://example.com/help">Help</a><script src="notes.js"></script>`;

/** Shows a page as apps do, runs a script in it, and returns the result or the error of the page. */
const runInApp = (src: string, code: string) =>
  page.evaluate(
    async ([address = "", script = ""]) => {
      document.querySelector("webview")?.remove();
      const view = document.createElement("webview") as unknown as Webview;
      view.setAttribute("nodeintegration", "true");
      const loaded = new Promise<number>((resolve) => {
        view.addEventListener("did-finish-load", () => resolve(0));
        view.addEventListener("did-fail-load", ({ errorCode }) => resolve(errorCode));
      });
      view.src = address;
      document.body.append(view);
      return (await loaded) || view.executeJavaScript(script);
    },
    [src, code],
  );

test("the page of an extension can access its own files and data, but no others", async () => {
  const folder = join(await page.evaluate(() => shellAPI.getPath("userData")), "vexts");
  const files = {
    "notes/package.json": '{ "name": "notes", "type": "app", "webViewUrl": "index.html" }',
    "notes/index.html": NOTES,
    "notes/notes.css": "body { color: rgb(1, 2, 3) }",
    "notes/notes.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>',
    "notes/notes.js": "localStorage.visits = Number(localStorage.visits ?? 0) + 1;",
    "clock/package.json": '{ "name": "clock", "type": "app", "webViewUrl": "index.html" }',
    "clock/index.html": "<title>Clock</title>",
    "loose.html": "<title>Loose</title>",
  };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  symlinkSync(folder, join(folder, "notes", "out"));
  const address = (name: string) => pathToFileURL(join(folder, name)).href;

  const look = `[document.title, getComputedStyle(document.body).color,
    document.images[0].naturalWidth, localStorage.visits, typeof shellAPI]`;
  const shown = (visits: string) => ["Notes", "rgb(1, 2, 3)", 7, visits, "undefined"];
  expect(await runInApp(address("notes/index.html"), look)).toEqual(shown("1"));

  const attempts = [
    "notes.js",
    `${site.origin}/data`,
    "../clock/index.html",
    "out/loose.html",
    "/etc/hostname",
  ];
  const read = `Promise.all(${JSON.stringify(attempts)}.map((url) =>
    fetch(url).then((answer) => answer.ok, () => false)))`;
  expect(await runInApp(address("notes/index.html"), read)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);

  // A link to the web opens elsewhere, and the page stays.
  const requested = page.evaluate(
    () =>
      new Promise((resolve) => {
        shellAPI.ipc.on["webview-new-window"]((_event, _id, { url }) => resolve(url));
      }),
  );
  await runInApp(address("notes/index.html"), "document.links[0].click()");
  expect(await requested).toBe("https://example.com/help");
  const load = (url: string) =>
    page.evaluate((target) => {
      const view = document.querySelector("webview") as unknown as Webview;
      return view.loadURL(target).then(
        () => view.getTitle(),
        (error) => String(error),
      );
    }, url);
  for (const url of [address("clock/index.html"), site.origin]) {
    expect(await load(url)).toContain("BLOCKED_BY_CLIENT");
  }
  expect(await runInApp(address("loose.html"), "")).toBe(-20);
  expect(await runInApp(address("notes/none.html"), "")).toBe(-6);

  const earlier = application;
  earlier.process.kill("SIGTERM");
  await earlier.ended();
  await start(earlier);
  expect(await runInApp(address("notes/index.html"), look)).toEqual(shown("4"));
});
