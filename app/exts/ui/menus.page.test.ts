/*
 * Registers extensions, asks getMenuItemsForContext for a menu and compares the result as one line
 * of short ids, where "|" is a divider and brackets mark a disabled item. The import from "." also
 * registers the menus, because it loads their module. After each test the opened apps, the records
 * and the stored data are removed, so that pins and pages don't reach the next one. The last two
 * tests click items as well.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { getMenuItemsForContext, isDividerItem, type MenuContext } from "@/core/context-menu";
import { lang } from "@/core/lang";
import type { AppExtension } from "@/exts/app-extension";
import { createExtension } from "@/exts/extension";
import { getAppExt, getExts, triggerExtensionChange } from "@/exts/exts";
import { connectTestRuntime } from "@/exts/testing/runtime";
import { closeApp, getOpenedApp, getOpenedApps, openApp } from ".";

const BOARD = "https://board.example/";

beforeEach(() => {
  connectTestRuntime();
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  for (const { id } of getOpenedApps()) closeApp(id, false);
  triggerExtensionChange(getExts(), "remove");
  localStorage.clear();
  vi.restoreAllMocks();
});

/** Returns the ids of the items without their common beginning. Items in brackets are disabled. */
const read = (menu: string, context: MenuContext): string =>
  getMenuItemsForContext(menu, context)
    .map((item) => {
      if (isDividerItem(item)) return "|";
      // "ext.app.goBack" becomes "goBack", "ext.extensions.reload" becomes "reload" and
      // "ext.enable" becomes "enable". An item whose label is computed has no id and reads as "?".
      const id = (item.id ?? "?").replace(/^ext\.(?:app\.|extensions\.)?/, "");
      return item.disabled ? `(${id})` : id;
    })
    .join(" ");

// The second column goes into the manifest and the third into the data kept beside it. The app
// that waits for a restart reads "(?)", because its row has a computed label and no click.
test.each([
  ["an app", {}, {}, "openApp | pinnedOnMenu disable uninstall"],
  ["a pinned one", {}, { pinnedOnMenu: true }, "openApp | unpinnedOnMenu disable uninstall"],
  ["one that can't be pinned", { pinnedOnMenu: false }, {}, "openApp disable uninstall"],
  ["one that waits for a restart", { main: "a.js" }, {}, "(?) | pinnedOnMenu disable uninstall"],
  ["a disabled app", {}, { disabled: true }, "enable uninstall"],
  ["a plug-in", { type: "plugin" }, {}, "disable uninstall"],
  ["one of the client", { buildIn: {} }, {}, "openApp | pinnedOnMenu (cannotUninstallBuildIn)"],
  [
    "one of the company",
    {},
    { remote: true, remoteLoaded: true },
    "openApp | pinnedOnMenu (cannotUninstallRemote)",
  ],
  [
    "an optional one of the company",
    { optional: "1", enable: "0" },
    { remote: true, remoteLoaded: true },
    "enable (cannotUninstallRemote)",
  ],
])("menu of an extension: %s", (_, members, data, expected) => {
  const manifest = { name: "notes", type: "app", version: "1", ...members };
  const extension = createExtension(manifest, data, "buildIn" in members);
  expect(read("ext.extension", { extension })).toBe(expected);
});

function addApp(members: object, data: object = {}): AppExtension | undefined {
  triggerExtensionChange(
    createExtension({ name: "board", type: "app", version: "1", ...members }, data),
    "add",
  );
  // Read back from the registry, so that the tests work on the record that the menus find by name.
  return getAppExt("board");
}

/** @param address empty before the page has loaded */
const createPage = (address: string): HTMLWebViewElement =>
  Object.assign(document.createElement("webview") as HTMLWebViewElement, {
    getURL: () => address,
    canGoBack: () => true,
    canGoForward: () => false,
    openDevTools: vi.fn(),
  });

/**
 * The page made above can go back but not forward, hence the brackets.
 */
const STEPS = "refresh goBack (goForward) goHome";

// The address decides about the rows: an empty one leaves out those for the browser, copying and
// sharing, and null stands for an app without a webview, which also loses the steps. The page of
// the server can be opened in the browser, but not copied or shared.
test.each([
  [
    "a web page",
    {},
    {},
    `${BOARD}5`,
    `${STEPS} | close | openInBrowser copyUrl share pinnedOnMenu openDevTools`,
  ],
  ["a page that loads", {}, {}, "", `${STEPS} | close pinnedOnMenu openDevTools`],
  // The address contains the user's login.
  [
    "a page of the server",
    { entryID: "5" },
    {},
    BOARD,
    `${STEPS} | close | openInBrowser pinnedOnMenu openDevTools`,
  ],
  [
    "a page of a package",
    { webViewUrl: "a.html", pinnedOnMenu: false },
    { localPath: "/a", isDev: true },
    "file:///a/a.html",
    `${STEPS} | close openDevTools reload`,
  ],
  ["an own view", { appType: "insideView" }, {}, null, "close pinnedOnMenu"],
])("menu of an opened app: %s", (_, members, data, address, expected) => {
  addApp({ webViewUrl: BOARD, ...members }, data);
  openApp("board");
  const openedApp = getOpenedApp("board");
  if (openedApp && address !== null) openedApp.webview = createPage(address);
  expect(read("ext.openedApp", { openedApp })).toBe(expected);
  // The navbar adds only "about" here. "open" is missing, since openApp has made the app the
  // current one.
  expect(read("ext.apps.navbar", { app: "board" })).toBe(`${expected} | about`);
});

test("menu of an app that isn't open", () => {
  const app = addApp({ webViewUrl: BOARD });
  const expected = "open openInBrowser | pinnedOnMenu | uninstall | about";
  expect(read("ext.app", { app })).toBe(expected);
  // While the app isn't open, the navbar falls back to the app's own menu.
  expect(read("ext.apps.navbar", { app })).toBe(expected);
  // One item matches, because the rows for pinning and unpinning exclude each other.
  const [pin] = getMenuItemsForContext("ext.app", { app }).filter(({ id }) => id?.includes("pin"));
  pin?.click?.(pin, 0, {} as never);
  expect(app?.pinnedOnMenu).toBe(true);
});

test("an item that fails says why", async () => {
  const app = addApp({ webViewUrl: BOARD });
  if (app) vi.spyOn(app, "getEntryUrl").mockRejectedValue("EXT_NOT_FOUND");
  const items = getMenuItemsForContext("ext.app", { app });
  const item = items.find(({ id }) => id === "ext.app.openInBrowser");
  item?.click?.(item, 0, {} as never);
  // The click doesn't return its promise, so the text can appear later.
  await vi.waitFor(() => expect(document.body.textContent).toContain(lang.error("EXT_NOT_FOUND")));
});
