/*
 * Drives opened apps through the functions of the index and checks the route, the list of opened
 * apps and the redirects that are announced. Each test starts with four apps: the default "home",
 * "board" on the web, "notes" from a folder and "wiki" for the browser. Tests that call initUI
 * also check how opened apps follow changes of records, users and routes, and must call the
 * returned stop function, or its listeners would act in later tests.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { events } from "@/core/events";
import { createUser, setCurrentUser } from "@/core/profile";
import { getRoutePath, replaceRoutePath, setRoutePath } from "@/core/ui/router";
import type { AppExtension } from "@/exts/app-extension";
import { createExtension } from "@/exts/extension";
import { saveInstalledExtension, setInstalledExtensionChangeListener } from "@/exts/extensions-db";
import { getAppExt, getExts, triggerExtensionChange } from "@/exts/exts";
import { connectTestRuntime } from "@/exts/testing/runtime";
import {
  closeApp,
  getCurrentOpenedApp,
  getOpenedApp,
  getOpenedApps,
  initUI,
  onRequestRedirectInApp,
  openApp,
  openAppById,
  openAppWithUrl,
  tryUninstallExtension,
  updateNoticeBadge,
} from ".";
import { addDefaultApp } from "./opened-apps";

const BOARD = "https://board.example/start";

/**
 * Adding a name that is already registered serves as an update, as with version 2 of "board"
 * below.
 */
function addApp(name: string, members: object = {}, data: object = {}, isBuildIn = false): void {
  const manifest = { name, type: "app", version: "1", ...members };
  triggerExtensionChange(createExtension(manifest, data, isBuildIn), "add");
}

/**
 * The clock moves on by one at each reading and isn't reset between tests, so no two events share
 * a time and their order is certain.
 */
let time = 1000;
beforeEach(() => {
  connectTestRuntime();
  vi.spyOn(Date, "now").mockImplementation(() => ++time);
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  addApp("home", { buildIn: { fixed: true, asDefault: true } }, {}, true);
  addApp("board", { webViewUrl: BOARD });
  addApp("notes", { webViewUrl: "index.html" }, { localPath: "/exts/notes" });
  addApp("wiki", { appType: "browser", webViewUrl: "https://wiki.example/" });
  addDefaultApp();
});

afterEach(() => {
  for (const { id } of getOpenedApps(true)) closeApp(id, false);
  triggerExtensionChange(getExts(), "remove");
  // The route belongs to the page and outlasts a test, so it is led away from the apps.
  replaceRoutePath("chats");
  vi.restoreAllMocks();
});

const ids = (all?: boolean) => getOpenedApps(all).map(({ id }) => id);

test("an app is opened once, and the app that was shown before follows a closed one", () => {
  expect(openApp("board", null, { view: "a/b" })).toBe(true);
  // The slash inside the value is escaped, so that it can't be taken for a separator of the route.
  expect(getRoutePath()).toBe("#/exts/app/board/view=a%2Fb");
  openApp("notes", "recent");
  openApp("board");
  expect(openApp("wiki")).toBe(true);
  // Opening "board" again adds no second entry, and "wiki" is missing because it has the type
  // "browser".
  expect(ids()).toEqual(["home", "board", "notes@recent"]);
  expect(getCurrentOpenedApp()?.id).toBe("board");
  // Only the page "notes@recent" is open, and its id isn't "notes".
  expect(closeApp("notes")).toBe(false);
  openApp("notes", "recent");
  expect(closeApp("board")).toBe("refresh");
  // "notes@recent" was shown last before "board". Once it is closed too, "home" is left.
  expect(getRoutePath()).toBe("#/exts/app/notes@recent");
  openApp("wiki");
  expect(closeApp("notes@recent")).toBe(true);
  expect(getRoutePath()).toBe("#/exts/app/home");
  expect(openApp("unknown")).toBe(false);
});

const createPage = (): HTMLWebViewElement =>
  Object.assign(document.createElement("webview") as HTMLWebViewElement, {
    getWebContentsId: () => 5,
  });

// The last two columns tell whether the user is asked when code or a link wants the redirect; null
// means that none is announced. Only a link to another site leads to a question. The refused
// addresses of "notes" leave its folder, by an escaped ".." or an escaped slash, or merely begin
// like it, as "notes2" does.
test.each([
  ["board", "https://board.example/cards?id=5", false, false],
  ["board", "https://other.example/", false, true],
  ["board", "javascript:alert(1)", null, null],
  ["board", "file:///exts/board/index.html", null, null],
  ["notes", "file:///exts/notes/a%20b/page.html", false, false],
  ["notes", "file:///exts/notes/%2e%2e/board/page.html", null, null],
  ["notes", "file:///exts/notes/..%2fboard/page.html", null, null],
  ["notes", "file:///exts/notes2/page.html", null, null],
  ["notes", "https://other.example/", false, true],
])("%s is redirected to %s; questions: by code %s, by a link %s", async (name, url, code, link) => {
  openApp(name);
  const opened = getOpenedApp(name);
  if (opened) opened.webview = createPage();
  const redirects: unknown[] = [];
  const id = onRequestRedirectInApp(name, (...redirect) => redirects.push(redirect));
  openAppWithUrl(name, url);
  // The link asks to skip the question, yet `true` is expected for another site: a route can't
  // switch the question off.
  openAppById(name, `redirect=${encodeURIComponent(url)}&redirectConfirm=false`);
  events.off(id);
  // The entry by code comes first. For "board" and the other site this gives [url, false] and then
  // [url, true].
  expect(redirects).toEqual([code, link].flatMap((ask) => (ask === null ? [] : [[url, ask]])));
});

test("an item of the navbar keeps its route", () => {
  // "week" has no value, so it is read as an empty string, while the route keeps its short form.
  setRoutePath("exts/app/board/week");
  openAppById("board", "week");
  expect([getRoutePath(), getOpenedApp("board")?.params]).toEqual([
    "#/exts/app/board/week",
    { week: "" },
  ]);
});

test("a redirect is carried out once", async () => {
  const card = "https://board.example/cards/5";
  setRoutePath(`exts/app/board/redirect=${encodeURIComponent(card)}&view=list`);
  openAppById("board", `redirect=${encodeURIComponent(card)}&view=list`);
  const opened = getOpenedApp("board");
  // No page exists yet, so the redirect becomes the address that the app starts with.
  expect(opened?.directUrl).toBe(card);
  // The redirect is taken out of the route and the other parameter stays, so reading the route
  // again doesn't repeat it.
  expect(getRoutePath()).toBe("#/exts/app/board/view=list");

  openAppWithUrl("board", card);
  expect(opened?.params).toEqual({ view: "list" });

  // An address of another site waits until the question can be asked over the app's own page.
  closeApp("board");
  openAppById("board", { redirect: "https://other.example/" });
  const reopened = getOpenedApp("board");
  expect(reopened?.directUrl).toBe(BOARD);
  const redirects: unknown[] = [];
  const id = onRequestRedirectInApp("board", (...redirect) => redirects.push(redirect));
  if (reopened) reopened.webview = createPage();
  // Setting the webview releases the waiting redirect in a microtask, so one turn is enough.
  await Promise.resolve();
  expect(redirects).toEqual([["https://other.example/", true]]);
  events.off(id);
});

test("apps follow their records, and the next user only finds the fixed ones", async () => {
  const stop = initUI();
  setCurrentUser(createUser({ server: "https://a.example", account: "mia" }));
  for (const name of ["board", "notes", "@crm/app"]) {
    if (name.startsWith("@")) addApp(name);
    openApp(name);
  }
  // The slash of the name is escaped to keep the id in one segment; decodeSegment reverts this.
  expect(getRoutePath()).toBe("#/exts/app/@crm%2Fapp");
  addApp("board", { version: "2", webViewUrl: BOARD });
  const notes = getExts().find(({ name }) => name === "notes");
  if (notes) triggerExtensionChange(notes, "remove");
  // The new record of "board" keeps it open, while the removed "notes" is closed. Polling allows
  // for listeners that run later than the change.
  await expect.poll(() => ids()).toEqual(["home", "board", "@crm/app"]);
  expect(getOpenedApp("board")?.app.version).toBe("2");

  // The same account again isn't a change of user, so the three apps stay.
  setCurrentUser(createUser({ server: "https://a.example", account: "mia" }));
  expect(ids()).toHaveLength(3);
  setCurrentUser(createUser({ server: "https://a.example", account: "tom" }));
  expect(ids()).toEqual(["home"]);
  // Closing has left the route at an app that is gone, and followAccount replaces it with the
  // plain section.
  expect(getRoutePath()).toBe("#/exts");
  stop();
});

test("the number of an app's notices is only shown to the user whom they concern", () => {
  const logIn = (account: string) =>
    setCurrentUser(createUser({ server: "https://a.example", account }));
  const noticeCount = () => getAppExt("board")?.noticeCount;
  logIn("mia");
  updateNoticeBadge("board", 2);
  expect(noticeCount()).toBe(2);
  logIn("tom");
  // The number is kept for each user: the second one starts at 0, and the first finds the 2 again.
  expect(noticeCount()).toBe(0);
  logIn("mia");
  expect(noticeCount()).toBe(2);
});

test("an app has no number while it is shown, unless it wants one", async () => {
  const stop = initUI();
  addApp("checklist", { webViewUrl: BOARD, muteNoticeOnActive: false });
  const count = (name: string) => getAppExt(name)?.noticeCount;
  for (const name of ["board", "checklist"]) {
    openApp(name);
    updateNoticeBadge(name, 3);
  }
  // Both were shown when their number arrived. "checklist" keeps its 3 because muteNoticeOnActive
  // is false.
  expect([count("board"), count("checklist")]).toEqual([0, 3]);

  setRoutePath("chats");
  updateNoticeBadge("board", 2);
  expect(count("board")).toBe(2);
  // The app is still open, so the route alone brings it back, and followRoute then clears its
  // number.
  setRoutePath("exts", "app", "board");
  await expect.poll(() => count("board")).toBe(0);
  expect(count("checklist")).toBe(3);
  stop();
});

test("the code of an app is told that it closes before it is uninstalled", async () => {
  const onCloseApp = vi.fn();
  connectTestRuntime({ "/exts/crm/main.js": { onCloseApp } });
  const manifest = { name: "crm", type: "app", version: "1", main: "main.js", hot: true };
  const crm = createExtension(manifest, { localPath: "/exts/crm" });
  // Passes changes of the stored extensions on to the registry, so that uninstalling reaches the
  // opened apps.
  setInstalledExtensionChangeListener(triggerExtensionChange);
  await saveInstalledExtension(crm);
  crm.attach();
  openApp("crm");
  // A second page of the same app, which is why two calls are expected below.
  openApp("crm", "recent");
  await tryUninstallExtension(crm, false);
  expect(onCloseApp).toHaveBeenCalledTimes(2);
  expect(ids()).toEqual(["home"]);
});

test("the app for managing groups is offered to super administrators only, and changes are announced", async () => {
  // Starts out hidden, so the first login has a change to announce; update stays silent when the
  // flag is already right.
  addApp("group", { hidden: true }, {}, true);
  const stop = initUI();
  const heard: (boolean | undefined)[] = [];
  const id = events.on("extension.change", (changed) => {
    const app = changed.find(({ name }) => name === "group");
    if (app) heard.push((app as AppExtension).hidden);
  });
  const logIn = async (account: string, admin: string, isHidden: boolean) => {
    const user = createUser({ server: "https://a.b", account });
    setCurrentUser(user);
    // The role is set after the user has been swapped in, so it takes the status changes of the
    // login to make update read it.
    user.$set("admin", admin);
    user.beginLogin();
    user.endLogin(true);
    await vi.waitFor(() => expect(heard.at(-1)).toBe(isHidden));
  };
  await logIn("boss", "super", false);
  await logIn("mia", "no", true);
  events.off(id);
  stop();
});
