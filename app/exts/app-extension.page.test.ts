import { beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { AppExtension, ThemeExtension } from "./extension";
import { connectTestRuntime } from "./testing/runtime";

const runtime = connectTestRuntime();
const localPath = "/exts/crm";

const createApp = (members: object, data: object = {}): AppExtension =>
  new AppExtension({ name: "crm", type: "app", version: "1", ...members }, { localPath, ...data });

beforeEach(() => {
  localStorage.clear();
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
});

const web = "https://crm.example/";

test.each([
  ["a web page", { webViewUrl: web }, "webView", web, ["appType"]],
  ["a page in the browser", { appType: "browser", webViewUrl: web }, "browser", web, []],
  ["a missing page", { appType: "browser" }, "browser", undefined, ["webViewUrl"]],
  [
    "a page of the package",
    { appType: "webView", webViewUrl: "50%/index.html" },
    "webView",
    "file:///exts/crm/50%25/index.html",
    [],
  ],
  [
    "a page outside the package",
    { appType: "webView", webViewUrl: "../../other/index.html" },
    "webView",
    "file:///exts/crm/other/index.html",
    [],
  ],
  ["its own view", { appType: "insideView", webViewUrl: web }, "insideView", undefined, []],
  ["an unknown type", { appType: "popup" }, "insideView", undefined, ["appType"]],
])("an app opens by its type: %s", async (_, members, appType, webViewUrl, errors) => {
  const app = createApp(members);
  expect(app).toMatchObject({ appType, isLocalWebView: webViewUrl?.startsWith("file:") ?? false });
  expect(app.webViewUrl).toBe(webViewUrl);
  expect(app.errors.map(({ name }) => name)).toEqual(errors);
  expect(await app.getEntryUrl()).toBe(webViewUrl);
});

test.each([
  // In the manifest, chosen by the user, from the server → pinned, can be changed.
  [undefined, undefined, false, false, true],
  [undefined, true, false, true, true],
  [true, undefined, false, true, true],
  [true, false, false, false, true],
  [false, true, false, false, false],
  ["fixed", false, false, false, true],
  ["fixed", false, true, true, false],
  ["main-fixed", undefined, true, true, false],
])(
  "pinned on the navbar: %s, %s, remote %s",
  (pinnedOnMenu, choice, remote, pinned, changeable) => {
    const app = createApp(
      { pinnedOnMenu },
      { remote, ...(choice !== undefined && { pinnedOnMenu: choice }) },
    );
    expect([app.pinnedOnMenu, app.canPinnedOnMenu]).toEqual([pinned, changeable]);
    expect(app.pinnedOnMainMenu).toBe(pinnedOnMenu === "main-fixed" && remote);
  },
);

test("a header's style is given as a colour, JSON or properties", () => {
  const app = createApp({ appHeaderStyle: "red" });
  expect(app.appHeaderStyle).toEqual({ background: "red" });
  app.setAppHeaderStyle('{"color":"white"}');
  app.setAppHeaderStyle({ border: "none" });
  expect(app.appHeaderStyle).toEqual({ background: "red", color: "white", border: "none" });
  app.setAppHeaderStyle("blue", true);
  expect(app.appHeaderStyle).toEqual({ background: "blue" });
});

test.each(["// first", "(() => {})()"])(
  "the header takes the colours of the app's page, after the script %s",
  (first) => {
    const callKRTCommand = vi.fn();
    const { injectScript } = createApp({ autoSetHeaderStyle: true, injectScript: first });
    document.body.style.backgroundColor = "rgb(20, 20, 60)";
    new Function("callKRTCommand", injectScript)(callKRTCommand);
    const style = '{"background":"rgb(20, 20, 60)","color":"#fff"}';
    expect(callKRTCommand).toHaveBeenCalledExactlyOnceWith("setAppHeaderStyle", "crm", style);
  },
);

test("an app's code creates its entries on the navbar", () => {
  const createAppMenuItems = vi.fn((_: object, item: object): unknown => [item, { id: "new" }]);
  runtime.modules["/exts/crm/main.js"] = { createAppMenuItems };
  const app = createApp({ main: "main.js", displayName: "Customers" });
  const state = { isCurrent: true, isOpened: true };
  const own = { id: "", active: true, label: "Customers", hint: "【Customers】", noticeCount: 0 };
  expect(app.createAppMenuItems(state)).toMatchObject([own]);
  app.attach();
  expect(app.createAppMenuItems(state)).toMatchObject([own, { id: "new", label: "" }]);
  createAppMenuItems.mockReturnValue(undefined);
  expect(app.createAppMenuItems(state)).toMatchObject([own]);
  createAppMenuItems.mockReturnValue([]);
  expect(app.createAppMenuItems(state)).toEqual([]);
  expect(app.getError("createAppMenuItems")).toContain("at least one item");
});

test("a package of themes", () => {
  const themes = [
    { name: "dusk", style: "a#1.css", scheme: "dark", inject: "override" },
    { name: "sea", style: "https://a.example/sea.css", inject: "replace" },
  ];
  const manifest = { name: "colours", type: "theme", version: "1", themes };
  const extension = new ThemeExtension(manifest, { localPath: "/exts/colours" });
  expect(extension.themes).toMatchObject([
    { id: "colours:dusk", styleFile: "file:///exts/colours/a%231.css", isOverride: true },
    { id: "colours:sea", styleFile: "https://a.example/sea.css", isAppend: true, scheme: "light" },
  ]);
  expect(extension.getTheme("dusk")?.scheme).toBe("dark");
  expect(new ThemeExtension({ ...manifest, themes: [] }).getError("themes")).not.toBeNull();
});
