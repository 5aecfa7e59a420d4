import { startWebSite, type WebSite } from "@host/testing/web-site";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";

let application: Application;
let site: WebSite;
let page: Page;

beforeAll(async () => {
  site = await startWebSite({
    "/": {
      body: `<!doctype html><script nonce="a">alert("a b/中"); answer = String(confirm("?"));</script>`,
      headers: { "Content-Security-Policy": "script-src 'nonce-a'; frame-ancestors 'none'" },
    },
  });
  application = await startApplication({ env: { BROWSER_URL_PARAMS: "ENTRY=blank" } });
  page = await application.page();
  await page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });
});
afterAll(async () => {
  await application?.stop();
  site?.stop();
});

type Webview = HTMLWebViewElement & HTMLElement;

test("a web page is embedded with its bridge, and its messages become requests for windows", async () => {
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

test("local files aren't embedded", async () => {
  await page.evaluate(() => {
    const view = document.createElement("webview") as unknown as Webview;
    view.src = location.href;
    document.body.append(view);
  });
  await expect.poll(() => application.log()).toContain("Refused to embed");
});
