/** Message boxes and context menus, operated with a real pointer. */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
  whenPainted,
} from "./testing/application";
import { findDialog, inLastPage } from "./testing/dialog";

let application: TestApplication;
let running: RunningApplication;

beforeAll(async () => {
  application = await prepareApplication();
  running = await application.start();
  await running.run(async (electron, url) => {
    const window = new electron.BrowserWindow({ frame: false, x: 100, y: 100, width: 800 });
    await window.loadURL(url);
  }, application.pageUrl());
  await waitUntil("the window", () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isFocused()),
  );
});
afterAll(() => application.stop());

const use = (...steps: (string | number)[]) =>
  execFileSync("xdotool", steps.map(String), {
    env: { ...process.env, DISPLAY: application.display },
  }).toString();

/** Opens a message box and returns its bounds when it can be used. */
async function ask(options: Electron.MessageBoxOptions) {
  await running.run((electron, given) => {
    const [window] = electron.BrowserWindow.getAllWindows();
    if (!window) throw new Error("There is no window.");
    Object.assign(globalThis, { answer: null });
    electron.dialog
      .showMessageBox(window, given)
      .then((answer) => Object.assign(globalThis, { answer }));
  }, options);
  return findDialog(running, use);
}
const readAnswer = () =>
  waitUntil("the answer", () => running.run(() => Reflect.get(globalThis, "answer")));

const question = { message: "Leave the meeting?", buttons: ["Leave", "Stay", "Later"] };

test("a click on a button answers the question, and the window behind can't be clicked", async () => {
  await running.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
      "clicks = 0; void addEventListener('mousedown', () => clicks++)",
    ),
  );
  const { x, y, width, height } = await ask({ ...question, checkboxLabel: "Remember" });
  use("mousemove", 150, 650, "click", 1);
  use("mousemove", x + 30, y + height - 70, "click", 1);
  await waitUntil("the mark", () => inLastPage(running, "document.querySelector('input').checked"));
  use("mousemove", x + width - 50, y + height - 35, "click", 1);
  expect(await readAnswer()).toEqual({ response: 2, checkboxChecked: true });
  const clicks = () =>
    running.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript("clicks"),
    );
  expect(await clicks()).toBe(0);
  use("mousemove", 150, 650, "click", 1);
  await expect.poll(clicks).toBe(1);
});

test("a question of a window that is still opening appears over the middle of that window", async () => {
  await running.run(async ({ BrowserWindow, dialog }, url) => {
    const window = new BrowserWindow({ frame: false, width: 700, height: 500 });
    const loaded = window.loadURL(url);
    dialog.showMessageBox(window, { message: "Shall it go on?" }).then(() => window.close());
    await loaded;
  }, application.pageUrl("?second"));
  const { x, y, width, height } = await findDialog(running, use);
  expect([x + Math.floor(width / 2), y + Math.floor(height / 2)]).toEqual([700, 450]);
  use("key", "Return");
  await waitUntil("the window to close", () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().length === 1),
  );
});

test("a question can be asked after the page has crashed; Escape cancels", async () => {
  await running.run(async ({ BrowserWindow }) => {
    const [first] = BrowserWindow.getAllWindows();
    const gone = new Promise((resolve) => first?.webContents.once("render-process-gone", resolve));
    first?.webContents.loadURL("chrome://crash").catch(() => {});
    await gone;
  });
  await ask({ ...question, cancelId: 1 });
  use("key", "Escape");
  expect(await readAnswer()).toEqual({ response: 1, checkboxChecked: false });
  await running.run(
    ({ BrowserWindow }, address) => BrowserWindow.getAllWindows()[0]?.loadURL(address),
    application.pageUrl(),
  );
});

test("a context menu on a zoomed page closes with a click beside it, or edits the field for which it was opened", async () => {
  await running.run(async (electron) => {
    const [window] = electron.BrowserWindow.getAllWindows();
    await electron.clipboard.writeText("pasted");
    window?.webContents.on("context-menu", () => {
      const items = [{ role: "selectAll" }, { type: "separator" }, { role: "paste" }] as const;
      electron.Menu.buildFromTemplate([...items]).popup({ window });
    });
    await window?.webContents.executeJavaScript(`
      document.documentElement.style.zoom = 1.5;
      document.body.innerHTML = "<textarea style='position: fixed; inset: 0'>old</textarea>"`);
  });
  await inLastPage(running, whenPainted);
  const isOpen = () =>
    running.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
        "document.querySelector('[popover]') !== null",
      ),
    );
  const openMenu = async () => {
    use("mousemove", 200, 200, "click", 3);
    await waitUntil("the menu", isOpen);
  };
  const close = async (x: number, y: number) => {
    use("mousemove", x, y, "click", 1);
    await waitUntil("the end of the menu", async () => !(await isOpen()));
  };
  use("mousemove", 200, 200, "click", 1);
  await openMenu();
  await close(600, 500);
  await openMenu();
  await close(230, 215);
  await openMenu();
  use("key", "Up", "Return");
  const readField = () =>
    running.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
        "document.querySelector('textarea').value",
      ),
    );
  await expect.poll(readField).toBe("pasted");
});
