/** Frames of other origins in the application's pages, such as a meeting. */
import { execFileSync } from "node:child_process";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "@host/testing/application";
import { startWebSite, type WebSite } from "@host/testing/web-site";
import { afterAll, beforeAll, expect, test } from "vitest";

const meeting = `<!doctype html>
  <style>body { margin: 0 } a, button { display: block; width: 100%; height: 100px }</style>
  <a href="/invited" target="_blank">Link</a>
  <button onclick="top.location = '/elsewhere'"></button>
  <button onclick="open('/window', 'name', 'width=300')"></button>
  <script>
    onmessage = () => parent.postMessage("alive", "*");
    onkeydown = ({ key }) => parent.postMessage(key, "*");
    navigator.mediaDevices.getUserMedia({ audio: true, video: true }).then(
      (stream) => parent.postMessage(stream.getTracks().length, "*"),
      ({ name }) => parent.postMessage(name, "*"));
  </script>`;

let site: WebSite;
let application: TestApplication;
let app: RunningApplication;

beforeAll(async () => {
  site = await startWebSite({ "/meeting": meeting });
  application = await prepareApplication();
  app = await application.start({ env: { TAVRIX_BROWSER: application.browserWithCamera } });
  await app.run(async ({ BrowserWindow }, url) => {
    const window = new BrowserWindow({ width: 600, height: 400, x: 100, y: 100, frame: false });
    const requests: string[] = [];
    Object.assign(globalThis, { requests });
    window.webContents.setWindowOpenHandler(({ url: wanted, disposition }) => {
      requests.push(`${disposition} ${wanted}`);
      return { action: "deny" };
    });
    window.webContents.on("will-navigate", (event) => {
      requests.push(`navigation ${event.url}`);
      event.preventDefault();
    });
    await window.loadURL(url);
  }, application.pageUrl());
});
afterAll(async () => {
  await application?.stop();
  site?.stop();
});

const runInPage = (code: string): Promise<unknown> =>
  app.run(
    ({ BrowserWindow }, body) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(body, true),
    code,
  );

const use = (...steps: (string | number)[]) =>
  execFileSync("xdotool", steps.map(String), {
    env: { ...process.env, DISPLAY: application.display },
  });

test("a meeting can use camera and keyboard, and its links are reported to the application", async () => {
  await runInPage(`
    told = [];
    onmessage = ({ data }) => told.push(data);
    document.body.innerHTML = '<iframe src="${site.origin}/meeting" allow="camera; microphone"></iframe>';
    frame = document.querySelector("iframe");
    frame.style.cssText = "position: fixed; inset: 0; width: 100%; height: 100%; border: 0";`);
  await waitUntil("camera and microphone", () => runInPage("told.includes(2)"));

  use("mousemove", 400, 150, "click", 1);
  await waitUntil("the focus", () => runInPage("document.activeElement === frame"));
  use("key", "F5", "F1", "ctrl+n", "x");
  await waitUntil("the keys", () => runInPage("told.includes('x')"));
  use("mousemove", 400, 250, "click", 1);
  const readRequests = () => app.run(() => Reflect.get(globalThis, "requests") as string[]);
  await waitUntil("the other page", async () => (await readRequests()).length === 2);
  use("mousemove", 400, 350, "click", 1);
  await waitUntil("the window", async () => (await readRequests()).length === 3);
  expect(await readRequests()).toEqual([
    `foreground-tab ${site.origin}/invited`,
    `navigation ${site.origin}/elsewhere`,
    `new-window ${site.origin}/window`,
  ]);
  await waitUntil("the window's end", () => app.log().includes("Closed a browser window"));
  await runInPage("frames[0].postMessage(0, '*')");
  await waitUntil("an answer of the meeting", () => runInPage("told.includes('alive')"));
});
