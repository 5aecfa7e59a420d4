/*
 * Tests the list of extensions in a browser: the filter by type and text, the progress of a
 * download, and the install buttons. The extensions are registered once for all tests, so the
 * failed download of one test remains for those after it. Chinese is loaded first, because the
 * tests find tabs and messages by their text.
 */
import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import config from "@/config";
import { lang } from "@/core/lang";
import { createExtension } from "@/exts/extension";
import { getExt, triggerExtensionChange } from "@/exts/exts";
import { zhCN } from "@/lang/zh-cn";
import AppExtensions from ".";

const create = (name: string, type: string, members: object = {}, data: object = {}) =>
  createExtension({ name, type, version: "1", ...members }, data);

beforeAll(() => {
  lang.change("zh-cn", zhCN);
  triggerExtensionChange(
    [
      create("board", "app", { appType: "insideView" }),
      create("tickets", "plugin", { main: "index.js" }),
      create("rota", "plugin", { main: "index.js", description: "tickets" }),
      create("map", "plugin", {}, { remote: true, downloadProgress: 0.425 }),
      create("night", "theme", { themes: [{ name: "night" }] }),
    ],
    "add",
  );
});
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});

/**
 * Keeps the order of the document, so comparing the names checks the sorting too.
 */
const readNames = () =>
  [...stage.querySelectorAll(".app-extension-item strong")].map(({ textContent }) => textContent);

test("extensions are filtered by type and text, and the best match comes first", async () => {
  const app = { params: { type: "theme" } };
  draw(<AppExtensions app={app} />);
  expect(readNames()).toEqual(["night"]);
  expect(stage.textContent).not.toContain("需要重启后生效");
  await page.getByRole("tab", { name: "插件" }).click();
  // The view writes the choice into the object it was given, which is why the test holds on to it.
  expect(app.params).toEqual({ type: "plugin" });
  await expect.element(page.getByText("2 个扩展需要重启后生效。")).toBeVisible();
  await page.getByRole("textbox").fill("tickets");
  await expect.element(page.getByText("搜索结果 - 插件 (2)")).toBeVisible();
  // The name of the first matches, but only the description of the second.
  expect(readNames()).toEqual(["tickets", "rota"]);
});

test("the list follows downloads and failures", async () => {
  draw(<AppExtensions app={{}} />);
  // 0.425 is 42.5 percent, and the fraction isn't shown.
  await expect.element(page.getByText("正在下载 42%")).toBeVisible();
  const map = getExt("map");
  map?.setLoadRemoteResult(false, "The digest is wrong.");
  if (map) triggerExtensionChange(map);
  await expect.element(page.getByText("安装失败")).toHaveAttribute("title", "The digest is wrong.");
});

test.each([
  [true, 1],
  ["debug", 1],
  [false, 0],
])("packages can be installed where the build says %j", (enabled, count) => {
  // Set before drawing, because the view asks for it while it is drawn.
  config.system["localExtensions.enabled"] = enabled;
  draw(<AppExtensions app={{}} />);
  expect(stage.querySelectorAll(".app-extensions-install")).toHaveLength(count);
});
