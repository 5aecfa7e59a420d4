/** What the browser shows or does by itself, which users must not notice. */
import { execFileSync } from "node:child_process";
import { setTimeout } from "node:timers/promises";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "@host/testing/application";
import { createCaptureOperations } from "@host/x11/capture";
import { openConnection, type XConnection } from "@host/x11/connection";
import { afterAll, beforeAll, expect, test } from "vitest";

let application: TestApplication;
let app: RunningApplication;
let desktop: XConnection;

beforeAll(async () => {
  application = await prepareApplication();
  app = await application.start();
  desktop = await openConnection(application.display);
  await app.run(async ({ BrowserWindow }, url) => {
    const options = { width: 600, height: 400, frame: false, y: 100 };
    const other = new BrowserWindow({ ...options, x: 700 });
    await other.loadURL(`${url}2`);
    const window = new BrowserWindow({ ...options, x: 100 });
    await window.loadURL(`${url}1`);
    await window.webContents.executeJavaScript(`
      document.body.innerHTML = \`<style>body { margin: 0; background: white } a { display: block; height: 100px; user-select: none } :focus-visible { outline: solid }</style>
        <a href="https://example.com/1">Link</a>
        <div contenteditable="false"><a href="https://example.com/2">Link</a></div>
        <a href="https://example.com/3">Link</a>
        <input>\`;
      addEventListener("click", (event) => event.preventDefault());
      // The browser looks for a link again whenever the layout changes.
      let height = 0;
      window.layouts = setInterval(() => { document.body.style.minHeight = (height++ % 300) + "px" }, 50);
      // Until the page is painted.
      new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));`);
  }, application.pageUrl("?WIN_NAME="));
  await waitUntil("the window", () =>
    app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[1]?.isFocused()),
  );
});
afterAll(async () => {
  desktop?.client.terminate();
  await application?.stop();
});

const use = (...steps: (string | number)[]) =>
  execFileSync("xdotool", steps.map(String), {
    env: { ...process.env, DISPLAY: application.display },
  });

test("the address of a link under the pointer isn't displayed, nor its focus after a click", async () => {
  const { captureArea } = createCaptureOperations(desktop);
  const corner = { x: 100, y: 480, width: 100, height: 18 };
  const look = async () => Buffer.from(await captureArea(corner, corner)).toString("base64");
  use("mousemove", 400, 450);
  const empty = await look();

  // The browser's own behaviour, which is only left alone in editors.
  const start = Date.now();
  use("mousemove", 200, 250, "mousemove", 210, 250);
  await waitUntil("the address", async () => (await look()) !== empty);
  const delay = Date.now() - start;
  use("mousemove", 400, 450);
  await waitUntil("the end of the address", async () => (await look()) === empty);

  use("mousemove", 200, 150, "mousemove", 210, 150);
  for (const end = Date.now() + 3 * delay; Date.now() < end; ) expect(await look()).toBe(empty);

  // On a busy machine it may appear while the button is pressed.
  use("click", 1);
  await setTimeout(3 * delay);
  await waitUntil("the end of the address after a click", async () => (await look()) === empty);

  // Without a change of the layout after the click.
  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript("clearInterval(layouts)"),
  );
  use("mousedown", 1, "sleep", 0.2, "mouseup", 1);
  await setTimeout(3 * delay);
  await waitUntil("the end of the address after a click", async () => (await look()) === empty);

  // In a text, a click puts a caret into the link.
  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(`
      document.links[0].style.userSelect = "text";
      getSelection().collapse(document.links[0].firstChild, 1);`),
  );
  use("click", 1);
  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(
      "document.body.style.minHeight = '9px'",
    ),
  );
  await setTimeout(3 * delay);
  await waitUntil("the end of the address in a text", async () => (await look()) === empty);
  const outline = await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(`
      const link = document.querySelector("a:focus");
      // The browser only applies ":focus-visible" again when the element changes.
      link.style.color = "red";
      getComputedStyle(link).outlineStyle;`),
  );
  expect(outline).toBe("none");

  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(
      "document.querySelector('input').focus()",
    ),
  );
  for (let word = 0; word < 20; word++) {
    use("type", "typing ");
    expect(await look()).toBe(empty);
  }

  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(
      "document.activeElement.blur()",
    ),
  );
  use("mousemove", 200, 350, "mousemove", 210, 350);
  for (let press = 0; press < 5; press++) {
    use("key", "a");
    await setTimeout(2 * delay);
    await waitUntil("the end of the address after a key", async () => (await look()) === empty);
  }
  use("mousemove", 210, 150);
});

test("a link keeps the focus and its attributes, also if the layout changes immediately", async () => {
  const read = await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(`(async () => {
      const link = document.links[2];
      const before = '<a href="https://example.com/3">Link</a>';
      // The pointer was on it until now.
      while (link.outerHTML !== before) await new Promise(requestAnimationFrame);
      // Just after a frame, so that the layout changes before the next one.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      link.focus();
      for (let step = 0; step < 5; step++) {
        document.body.style.minWidth = step + "px";
        document.body.getBoundingClientRect();
        await new Promise((resolve) => setTimeout(resolve));
      }
      await new Promise(requestAnimationFrame);
      return [document.activeElement === link, link.outerHTML === before];
    })()`),
  );
  expect(read).toEqual([true, true]);
});

test("Enter opens the focused link, also if the pointer is on it", async () => {
  const inPage = (code: string) =>
    app.run(
      ({ BrowserWindow }, script) =>
        BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(script),
      code,
    );
  await inPage(`
    addEventListener("click", ({ target }) => {
      window.opened = target.href;
    });
    document.links[0].focus();`);
  use("mousemove", 400, 450, "mousemove", 200, 150, "mousemove", 210, 150);
  await waitUntil("the pointer", () => inPage("document.links[0].matches(':hover')"));
  use("key", "Return");
  await waitUntil("the click", async () => (await inPage("window.opened")) !== undefined);
  expect(await inPage("window.opened")).toBe("https://example.com/1");
});

test("Ctrl and the mouse wheel don't zoom while another window has the focus", async () => {
  const read = () =>
    app.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(
        "[devicePixelRatio, window.turns ?? 0]",
      ),
    );
  await app.run(async ({ BrowserWindow }) => {
    const [other, window] = BrowserWindow.getAllWindows();
    await window?.webContents.executeJavaScript(
      "addEventListener('wheel', () => { window.turns = (window.turns ?? 0) + 1 }, { passive: true }); void 0",
    );
    other?.focus();
  });
  await waitUntil("the other window", () =>
    app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isFocused()),
  );
  use("mousemove", 300, 300, "keydown", "ctrl", "click", 4, "click", 4, "keyup", "ctrl");
  await waitUntil("the wheel", async () => ((await read()) as number[])[1] === 2);
  expect(await read()).toEqual([1, 2]);
});
