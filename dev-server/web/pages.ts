/*
 * Holds the static pages of the back end and the helpers with which other modules build and send
 * theirs. The manual is turned into HTML once, when the module loads. The bridge page wraps
 * content in a frame of buttons that call functions which the client adds to `window`; outside the
 * client, `run` shows a message instead. The page reports its height at once if the client is
 * ready, otherwise after the "tavo-ready" event. It escapes its title but inserts the content as
 * it is, so callers must escape text in it.
 */
import type { ServerResponse } from "node:http";
import manual from "@dev-server/packages/README.md?raw";
import { marked } from "marked";
import { APP_PAGES } from "./apps/pages";

/** Static pages by their path. */
export const PAGES: Readonly<Record<string, string>> = {
  ...APP_PAGES,

  "mobile-app.html": `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tavrix on your phone</title>
<style>body{font:18px/1.6 system-ui;max-width:28rem;margin:4rem auto;padding:0 1.5rem;color:#26303d}</style>
<h1>Tavrix on your phone</h1>
<p>A company offers its mobile app for download here. The development server has none.</p>
<p>公司在这里提供手机应用的下载。开发服务器没有手机应用。</p>`,

  "packages.html": `<!doctype html><meta charset="utf-8"><title>Packages</title>
<style>body{font:16px/1.6 system-ui;max-width:44rem;margin:2rem auto;padding:0 1.5rem;color:#26303d}
td,th{padding:.2rem .8rem .2rem 0;text-align:left}pre{overflow:auto;padding:1rem;background:#f4f7f8}</style>
${marked.parse(manual)}`,
};

/** The page that ticket numbers lead to. Undefined for other paths. */
export function createTicketPage(path: string): string | undefined {
  // "tickets/42" gives "42". If the path doesn't match, the empty array leaves `number` undefined.
  // The number needs no escaping in the page because it consists of digits.
  const [, number] = /^tickets\/(\d+)$/.exec(path) ?? [];
  if (!number) return undefined;
  return `<!doctype html><meta charset="utf-8"><title>#${number}</title>
<style>body{font:16px/1.6 system-ui;margin:2rem;color:#26303d}</style>
<h1>#${number}</h1><p>The company's tickets would be here. 这里是公司的工单系统。</p>`;
}

/**
 * Ends the response, so cookies must be set before. Headers added earlier with `setHeader`, such
 * as the login cookie, are sent along with these. An entry in `headers` with the same lower-case
 * name replaces the content type.
 */
export function sendPage(
  response: ServerResponse,
  page: string,
  headers: Record<string, string> = {},
): void {
  response.writeHead(200, { "content-type": "text/html; charset=utf-8", ...headers }).end(page);
}

/**
 * The ampersand has to come first, otherwise the "&lt;" made from "<" would turn into "&amp;lt;".
 * Double quotes are replaced too, so the result also fits in an attribute with double quotes, but
 * not in one with single quotes.
 */
export const escapeHtml = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");

/** A page with buttons that try what the client offers to the pages of the web application. */
export const createBridgePage = (title: string, content: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
<style>
  body { font: 15px/1.6 system-ui; margin: 0; padding: 1.25rem 1.5rem; color: #26303d; background: #fff; }
  h1 { font-size: 1.25rem; margin: 0 0 0.25rem; }
  button, .button { font: inherit; color: inherit; padding: 0.3rem 0.8rem; border: 1px solid #c5cdd8;
    border-radius: 6px; background: #f5f7fa; text-decoration: none; cursor: pointer; }
  .portraits { display: flex; flex-wrap: wrap; gap: 0.5rem; }
  .portrait { padding: 3px; border-radius: 50%; line-height: 0; }
  .portrait img { width: 72px; height: 72px; border-radius: 50%; }
  details { margin-top: 1.25rem; }
  #tries { display: flex; flex-wrap: wrap; gap: 0.5rem; margin: 0.75rem 0; }
</style>
<body>
${content}
<details open><summary>Try the client</summary>
<div id="tries">
  <button id="alert">Show an alert</button>
  <button id="command">Show a toast</button>
  <button id="grow">Grow</button>
  <a class="button" id="link" href="https://example.com/" target="_blank">Open a web page</a>
  <button id="devices">Ask for camera and notices</button>
  <button id="close">Close</button>
</div>
<output id="result"></output>
</details>
<script>
  const get = (id) => document.getElementById(id);
  const say = (text) => { get("result").textContent = text; fit(); };
  const fit = () => window.adjustKRTViewHeight?.(document.documentElement.offsetHeight);
  const run = (...call) => {
    if (window.callKRTCommand) window.callKRTCommand(...call);
    else say("This only works inside the client.");
  };
  get("alert").onclick = () => alert("Hello from the company's page");
  get("command").onclick = () => run("showMessager", ["Hello from the company's page"]);
  get("grow").onclick = () => {
    document.body.append(Object.assign(document.createElement("p"), { textContent: "One more line" }));
    fit();
  };
  get("devices").onclick = async () => {
    const camera = await navigator.mediaDevices?.getUserMedia({ video: true })
      .then((stream) => { for (const track of stream.getTracks()) track.stop(); return "allowed"; })
      .catch((error) => error.name);
    const notices = await window.Notification?.requestPermission();
    say("Camera: " + (camera ?? "not available") + ", notices: " + (notices ?? "not available"));
  };
  get("close").onclick = () => run("closeModal");
  if (window.tavoReady) fit();
  else addEventListener("tavo-ready", fit);
</script>
</body>
</html>
`;
