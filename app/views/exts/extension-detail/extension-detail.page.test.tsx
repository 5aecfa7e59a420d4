import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { lang } from "@/core/lang";
import { createExtension } from "@/exts/extension";
import { initExtensions, triggerExtensionChange } from "@/exts/exts";
import { zhCN } from "@/lang/zh-cn";
import { files } from "@/platform/testing/bridge";
import ExtensionDetail from ".";

const LOCAL_PATH = "/exts/notes";

beforeAll(() => {
  lang.change("zh-cn", zhCN);
  initExtensions();
});
beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});

function show(members: object, data: object = {}) {
  const manifest = { name: "notes", type: "app", appType: "insideView", version: "1", ...members };
  const isBuildIn = "buildIn" in members;
  const extension = createExtension(manifest, { localPath: LOCAL_PATH, ...data }, isBuildIn);
  triggerExtensionChange(extension, "upsert");
  draw(<ExtensionDetail extension={extension} />);
  return extension;
}

const readButtons = () =>
  [...stage.querySelectorAll(".app-extension-actions > .btn")].map(
    ({ textContent }) => textContent,
  );

test.each([
  ["an installed app", {}, {}, "打开应用 禁用 卸载"],
  ["a disabled one", {}, { disabled: true }, "启用 卸载"],
  ["a plug-in", { type: "plugin" }, {}, "禁用 卸载"],
  ["a built-in app", { buildIn: {} }, {}, "打开应用"],
  ["one of the company", {}, { remote: true, remoteLoaded: true }, "打开应用"],
  [
    "an optional one of the company",
    { optional: "1", enable: "0" },
    { remote: true, remoteLoaded: true },
    "启用",
  ],
  [
    "one with addresses",
    {
      homepage: "krt:quit",
      repository: { url: "git+https://a.example/b.git" },
      bugs: "https://a.example/bugs",
    },
    { remote: true, remoteLoaded: true },
    "打开应用 代码仓库 反馈问题",
  ],
])("buttons of %s", (_, members, data, buttons) => {
  show(members, data);
  expect(readButtons().join(" ")).toBe(buttons);
});

test("the buttons follow the extension's state", async () => {
  const extension = show({});
  await page.getByRole("button", { name: "禁用" }).click();
  await expect.poll(readButtons).toEqual(["启用", "卸载"]);
  expect(extension.disabled).toBe(true);
});

test.each([
  [{ webViewUrl: "https://a.example" }, "exts.details.nopermissions"],
  [{ webViewUrl: "index.html" }, "ext.api.level.description.L7"],
] as const)("an app with the page %j may do: %s", (members, text) => {
  show({ appType: "webView", ...members });
  expect(stage.querySelector("header")?.textContent).toContain(zhCN[text]);
});

test("a readme is content of others, with pictures from its package", async () => {
  const text = `# Notes
    <script>globalThis.isHacked = true</script><img src="x" onerror="globalThis.isHacked = true">

![Board](img/board.png) [license](LICENSE) [site](https://a.example) [run](javascript:alert(1))`;
  files.set(`${LOCAL_PATH}/README.md`, new TextEncoder().encode(text.replace(/^ +/gm, "")));
  files.set(`${LOCAL_PATH}/img/board.png`, new Uint8Array());
  show({});
  const readme = page.getByRole("heading", { name: "Notes" });
  await expect.element(readme).toBeVisible();
  const content = readme.element().closest("[data-from-content]");
  expect(content?.querySelector("script, [onerror]")).toBeNull();
  const links = [...(content?.querySelectorAll("a[href]") ?? [])];
  expect(links.map((link) => link.getAttribute("href"))).toEqual(["https://a.example"]);
  expect(content?.textContent).toContain("license");
  await expect
    .poll(() => content?.querySelector("[alt=Board]")?.getAttribute("src"))
    .toBe("file:///exts/notes/img/board.png");
  expect(globalThis).not.toHaveProperty("isHacked");
});
