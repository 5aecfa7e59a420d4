/** Windows that show files beside the conversation. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import { openPointer, placeOnScreen } from "@host/testing/pointer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { Application } from "./harness/application";
import * as children from "./harness/child-windows";
import { startClient, stopClients } from "./harness/client";
import { openChat } from "./harness/main-window";
import { replaceSaveDialog, type SaveDialog } from "./harness/save-dialog";

declare global {
  var $executeCommand: typeof import("@/core/commander").executeCommand;
}

let server: DevServer;
let saveDialog: SaveDialog;
let application: Application;
let main: Page;

beforeAll(async () => {
  saveDialog = replaceSaveDialog();
  server = await startDevServer();
  ({ application, page: main } = await startClient(server, "mia", {
    env: { PATH: saveDialog.path },
  }));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
  saveDialog?.remove();
});

const listWindows = () => children.listWindows(main);
const findWindow = () => children.findWindow(application, main);
const closeWindow = (child: Page) => children.closeWindow(child, main);

const openGroup = (name: string) => openChat(main, server.actions.chatNamed(name));

const readCopiedSize = () => main.evaluate(() => shellAPI.clipboardReadImage().getSize());

test("pictures of a chat share a window and can be browsed there", async () => {
  await openGroup("Photos & scans");
  const picture = main.getByAltText("IMG_017.PNG");
  await picture.dispatchEvent("dblclick");
  const gallery = await findWindow();
  const shown = gallery.locator(".image-viewer-picture");
  const readPlace = async () => [await gallery.title(), await shown.getAttribute("src")];
  await expect.poll(() => gallery.title()).toMatch(/^Preview - .+, /);
  const first = await readPlace();
  await gallery.keyboard.press("ArrowLeft");
  await expect.poll(readPlace).not.toContain(first[0]);
  await gallery.keyboard.press("ArrowRight");
  await expect.poll(readPlace).toEqual(first);

  await gallery.evaluate(() => shellAPI.currentWindow.minimize());
  const isMinimized = () => gallery.evaluate(() => shellAPI.currentWindow.isMinimized());
  await expect.poll(isMinimized).toBe(true);
  await picture.dispatchEvent("dblclick");
  await expect.poll(isMinimized).toBe(false);
  await expect.poll(() => gallery.evaluate(() => shellAPI.currentWindow.isFocused())).toBe(true);
  expect(await listWindows()).toHaveLength(1);

  const saved = join(application.folder, "saved.png");
  saveDialog.answer(saved);
  await gallery.mouse.move(5, 5);
  await gallery.getByRole("button", { name: "Save picture as…" }).click();
  await gallery.getByText(`Saved to ${saved}`).waitFor();
  expect(saveDialog.readQuestion()).toMatch(/IMG_017\.PNG$/m);
  const path = decodeURI(new URL(first[1] ?? "").pathname);
  expect(readFileSync(saved).equals(readFileSync(path))).toBe(true);

  await shown.click({ button: "right" });
  const menu = gallery.locator(".display-layer-contextmenu.display-stage-shown");
  await menu.waitFor();
  await gallery.keyboard.press("Escape");
  await menu.waitFor({ state: "detached" });
  expect(await listWindows()).toHaveLength(1);
  await gallery.keyboard.down("Escape");
  await expect.poll(listWindows).toEqual([]);
});

const GIF = "data:image/gif;base64,R0lGODlhAwACAIAAAP8AAAAAACH5BAAAAAAALAAAAAADAAIAAAIChF8AOw==";
const SVG = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='90' height='60'/>";

test("a GIF, an SVG and a picture from the web can be copied and saved, too", async () => {
  const portrait = `${server.address}avatar/1.png?size=2`;
  const saved = join(application.folder, "portrait.png");
  saveDialog.answer(saved);
  for (const source of [GIF, SVG, portrait]) {
    await main.evaluate((src) => $executeCommand("viewMedia", src), source);
    const gallery = await findWindow();
    const picture = gallery.locator(".image-viewer-picture:not(.loading)");
    const size = await picture.evaluate(({ naturalWidth, naturalHeight }: HTMLImageElement) => ({
      width: naturalWidth,
      height: naturalHeight,
    }));
    await picture.click({ button: "right" });
    await gallery.getByRole("menuitem", { name: "Copy picture" }).click();
    await expect.poll(readCopiedSize).toEqual(size);
    await picture.click({ button: "right" });
    await gallery.getByRole("menuitem", { name: "Save picture as…" }).click();
    await gallery.getByText(`Saved to ${saved}`).waitFor();
    await closeWindow(gallery);
  }
  const original = await (await fetch(portrait)).arrayBuffer();
  expect(readFileSync(saved).equals(Buffer.from(original))).toBe(true);
});

async function preview(fileName: string): Promise<Page> {
  await children.previewFile(main, fileName);
  return findWindow();
}

test("a pointer can press the buttons of each kind of window, near which a press moves it", async () => {
  const pointer = await openPointer(application.display);
  onTestFinished(pointer.close);
  await openGroup("文件样本");
  for (const open of [
    () => main.evaluate((src) => $executeCommand("viewMedia", src), GIF),
    () => main.locator(".app-chat:not(.hidden) [data-id=chat-history]").click(),
    ...["新人手册.md", "产品规划.mm", "travel-guide.pdf"].map(
      (name) => () => children.previewFile(main, name),
    ),
  ]) {
    await open();
    const child = await findWindow();
    const bar = child.locator(".user-app-dragable:visible").last();
    const close = child.locator("#cls-window-btn");
    // Some windows grow to the whole screen after they have appeared.
    await expect
      .poll(async () => {
        pointer.use("mousemove", ...(await placeOnScreen(close)));
        return close.evaluate((button) => button.matches(":hover"));
      })
      .toBe(true);
    await pointer.pointAt(await placeOnScreen(bar), "grip");
    await pointer.pointAt(await placeOnScreen(close), "page");
    pointer.use("click", 1);
    await expect.poll(listWindows).toEqual([]);
  }
});

test("a Markdown file opens in a window, its links open in the browser, and its code can be copied", async () => {
  await main.evaluate(() => {
    Object.assign(window, { opened: [] });
    $platform.modules.ui.openExternal = async (url) => Reflect.get(window, "opened").push(url);
  });
  await openGroup("文件样本");
  const viewer = await preview("新人手册.md");
  await viewer.getByRole("link", { name: "handbook" }).click();
  await expect
    .poll(() => main.evaluate(() => Reflect.get(window, "opened")))
    .toEqual(["https://example.com/handbook"]);
  await viewer.locator("pre").hover();
  await viewer.locator(".btn-copy-code").click();
  await expect
    .poll(() => main.evaluate(() => shellAPI.clipboardReadText()))
    .toContain("npm install\nnpm start");
  await closeWindow(viewer);
});

test("links in a Markdown file never act on the user's behalf, and their results are visible", async () => {
  await main.evaluate(() => {
    const command = $commands.get("sendContentToServerBySendbox");
    if (!command) throw new Error("The command has another name.");
    Object.assign(window, { trusted: [] });
    const func: typeof command.func = ({ fromContent }) =>
      Reflect.get(window, "trusted").push(!fromContent);
    $commands.set(command.name, { ...command, func });
  });
  const line = "sendContentToServerBySendbox/attacked";
  const text = `[a](krt://${line}) [b](!${line}) [c](javascript:opener.trusted.push(1)) <a href="krt:${line}">d</a>`;
  await main.evaluate((links) => {
    $executeCommand("openTextEditor", { type: "markdown", text: links });
  }, text);
  const viewer = await findWindow();
  await viewer.getByRole("link").first().waitFor();
  for (const link of await viewer.getByRole("link").all()) await link.dispatchEvent("click");
  expect(await main.evaluate(() => Reflect.get(window, "trusted"))).toEqual([false, false, false]);
  await expect.poll(() => main.evaluate(() => shellAPI.currentWindow.isFocused())).toBe(true);
  await closeWindow(viewer);
});

test("a mind map can be expanded step by step, also with the keyboard", async () => {
  await openGroup("文件样本");
  const viewer = await preview("产品规划.mm");
  const map = viewer.getByRole("tree", { name: "产品规划.mm" });
  await map.getByText("8.3").waitFor();
  expect(await map.getByText("History in a window of its own").count()).toBe(0);
  // To the root, its first branch on the right, the next one, and into that.
  for (const key of ["ArrowRight", "ArrowRight", "ArrowDown", "Enter", "ArrowRight"]) {
    await map.press(key);
  }
  await expect
    .poll(() => map.getAttribute("aria-activedescendant"))
    .toBe(await map.getByText("History in a window of its own").locator("..").getAttribute("id"));
  await closeWindow(viewer);
});

test("an incomplete mind map or one that can't be loaded shows an error and can be loaded again", async () => {
  await main.evaluate(() => {
    const contents = ["<map><node TEXT='a'", null, "<map><node TEXT='whole'/></map>"];
    const fileContent = async () => contents.shift() ?? Promise.reject(new Error("offline"));
    $executeCommand("openMindMapWindow", { fileName: "PLAN.MM", fileExt: "MM", fileContent });
  });
  const viewer = await findWindow();
  for (let failure = 0; failure < 2; failure++) {
    await viewer.getByRole("alert").getByRole("button", { name: "Try again" }).click();
  }
  await viewer.getByRole("tree").getByText("whole").waitFor();
  await closeWindow(viewer);
});

test("an open window follows the language, theme and zoom of the main window", async () => {
  await main.evaluate(() => {
    $executeCommand("openTextEditor", { title: "a.txt", text: "text" });
  });
  const viewer = await findWindow();
  await expect.poll(() => viewer.title()).toBe("Preview - a.txt");
  const switchTo = (language: string) =>
    main.locator(".app-language-switcher").getByRole("button", { name: language }).click();
  await main.evaluate(() => $commands.get("showLanguageSwitchDialog")?.func({}));
  await switchTo("简体中文");
  await expect.poll(() => viewer.title()).toBe("预览 - a.txt");
  await viewer.getByRole("button", { name: "关闭" }).waitFor();
  await switchTo("English");
  await expect.poll(() => viewer.title()).toBe("Preview - a.txt");

  const readSurface = () => viewer.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const light = await readSurface();
  await main.evaluate(() => document.body.classList.toggle("os-dark-mode"));
  await expect.poll(readSurface).not.toBe(light);
  await main.evaluate(() => document.body.classList.toggle("os-dark-mode"));
  await expect.poll(readSurface).toBe(light);

  const readZoom = () => viewer.evaluate(() => document.documentElement.currentCSSZoom);
  const setZoom = (zoom: string) =>
    main.evaluate((factor) => {
      document.documentElement.style.zoom = factor;
    }, zoom);
  await setZoom("1.5");
  await expect.poll(readZoom).toBe(1.5);
  await setZoom("");
  await expect.poll(readZoom).toBe(1);
  await closeWindow(viewer);
});
