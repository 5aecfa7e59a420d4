/** Dialogs for files, operated with a real pointer and real keys. */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
  whenPainted,
} from "./testing/application";
import { findDialog, inLastPage } from "./testing/dialog";
import { openPointer, type Pointer } from "./testing/pointer";

let application: TestApplication;
let running: RunningApplication;
let pointer: Pointer;
let files: string;

/** Replaces the desktop's dialog. The script finds its arguments in the file "question". */
function setDialog(script: string): void {
  const path = join(application.folder, "programs", "zenity");
  writeFileSync(path, `#!/bin/sh\nprintf '%s\\n' "$@" > '${files}/../question'\n${script}\n`);
  chmodSync(path, 0o755);
}
const readQuestion = () => readFileSync(join(application.folder, "question"), "utf8");

const inPage = (code: string) =>
  running.run(
    ({ BrowserWindow }, script) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(script),
    code,
  );

beforeAll(async () => {
  application = await prepareApplication();
  files = join(application.folder, "files");
  for (const name of ["files", "programs"]) mkdirSync(join(application.folder, name));
  for (const name of ["a.txt", "log.txt"]) writeFileSync(join(files, name), "old");
  const PATH = `${join(application.folder, "programs")}:${process.env.PATH}`;
  running = await application.start({ env: { PATH } });
  pointer = await openPointer(application.display);
  await running.run(async ({ BrowserWindow }, url) => {
    const window = new BrowserWindow({ frame: false, x: 100, y: 100, width: 800, height: 600 });
    await window.loadURL(url);
  }, application.pageUrl());
  await waitUntil("the window", () =>
    running.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isFocused()),
  );
  await inPage(whenPainted);
});
afterAll(async () => {
  pointer?.close();
  await application?.stop();
});

test("the desktop's dialog answers file fields, and starts in the folder of the last choice", async () => {
  await inPage(`
    document.body.innerHTML = '<input type="file" accept=".txt" multiple style="position: fixed; inset: 0">';
    events = [];
    for (const type of ["cancel", "change"])
      addEventListener(type, ({ target }) => events.push([type, ...[...target.files].map(({ name }) => name)]));
    void 0`);
  const choose = async () => {
    await inPage("events.length = 0");
    pointer.use("mousemove", 150, 110, "click", 1);
    await waitUntil("the answer", () => inPage("events.length > 0"));
    return inPage("events[0]");
  };
  setDialog(`printf '%s\\n' '${files}/a.txt' '${files}/log.txt'`);
  expect(await choose()).toEqual(["change", "a.txt", "log.txt"]);
  expect(readQuestion()).toMatch(/^--multiple\n(?:.*\n)*--file-filter=.*\*\.\[tT]\[xX]\[tT]\n/m);
  setDialog("exit 1");
  expect(await choose()).toEqual(["cancel", "a.txt", "log.txt"]);
  expect(readQuestion()).toContain(`--filename=${files}/\n`);
});

test("without such a dialog, the host's own one asks before it replaces a file", async () => {
  setDialog("exit 255");
  await running.run(
    ({ BrowserWindow, dialog }, defaultPath) => {
      const [window] = BrowserWindow.getAllWindows();
      if (!window) throw new Error("There is no window.");
      const answer = dialog.showSaveDialog(window, { defaultPath });
      answer.then(({ filePath }) => Object.assign(globalThis, { filePath }));
    },
    join(files, "log.txt"),
  );
  const findPath = () => running.run(() => Reflect.get(globalThis, "filePath"));
  await findDialog(running, pointer.use);
  pointer.use("key", "Return");
  await waitUntil("the warning", () =>
    inLastPage(running, "document.querySelector('.note')?.textContent.includes('exists')"),
  );
  expect(await findPath()).toBeUndefined();
  pointer.use("key", "Return");
  expect(await waitUntil("the answer", findPath)).toBe(join(files, "log.txt"));
  expect(readFileSync(join(files, "log.txt"), "utf8")).toBe("old");
});
