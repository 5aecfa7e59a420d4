/*
 * Tests in a browser how the area of the apps follows the route: which app is shown, which stay
 * open as tabs, where the keyboard focus goes and what a failing app does. The apps are made up,
 * and each draws one field with its name as the label, by which the helpers recognise it. Routes
 * are changed through go, which waits until the router reports the expected one. Opened apps
 * outlive the drawn view, so they are closed after each test.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { enter } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import "@/core/ui/register-commands";
import { getRoutePath, onRoutePathChange } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { createExtension } from "@/exts/extension";
import { triggerExtensionChange } from "@/exts/exts";
import {
  detachServerExtensions,
  fetchServerExtensions,
  startServerExtensions,
} from "@/exts/server";
import { connectTestRuntime } from "@/exts/testing/runtime";
import { addDefaultApp, closeAllApp, getOpenedApp } from "@/exts/ui";
import { followChanges } from "@/exts/ui/follow-changes";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { getSubject } from "@/utils/proxy-helper";
import AppsIndex from ".";

setDebugLogLevel(0);

const callService = vi.fn();
const openExternal = vi.spyOn(platform.modules.ui, "openExternal").mockResolvedValue();
startServerExtensions();

/** What the view of an app has been given last, by the app's name. */
const given = new Map<string, object>();

/**
 * Registers an app whose view notes what it was given. Entries of buildIn come last and can
 * replace the module, and with it the view. Using a name again puts a new app in place of the old
 * one, as the last test does.
 */
function addApp(name: string, members: object = {}, buildIn: object = {}): void {
  const MainView = ({ app }: { app: object }) => {
    given.set(name, app);
    return <input aria-label={name} />;
  };
  const manifest = { name, type: "app", version: "1", appType: "insideView", ...members };
  const app = createExtension(
    { ...manifest, buildIn: { module: { MainView }, ...buildIn } },
    {},
    true,
  );
  app.attach();
  triggerExtensionChange(app, "add");
}

/**
 * Also finds the field of a hidden app, since those stay in the document.
 */
const field = (name: string) => stage.querySelector<HTMLElement>(`[aria-label=${name}]`);
/**
 * Looks at the CSS visibility as well, which checkVisibility ignores by default. A page without a
 * field, such as that of a failed app, is given by its whole text.
 */
const shown = () =>
  [...stage.querySelectorAll(".app-exts-page")]
    .filter((page) => page.checkVisibility({ visibilityProperty: true }))
    .map((page) => page.querySelector("input")?.ariaLabel ?? page.textContent);
const showsApp = (name: string) => vi.waitFor(() => expect(shown()).toEqual([name]));
const tabs = () => [...stage.querySelectorAll(".app-exts-tab")].map((tab) => tab.textContent);
let route = "";
// Registered once and kept for all tests, so that go can compare the latest route.
onRoutePathChange((current) => {
  route = current;
});
/**
 * The second path is needed where the route doesn't stay. Opening the app "wiki" from "notes", for
 * example, ends at "#/exts/app/notes" again.
 */
const go = async (path: string, expected = `#/${path}`) => {
  await openRoute(path);
  await vi.waitFor(() => expect(route).toBe(expected));
};

beforeEach(async () => {
  vi.stubGlobal("$platform", { has: () => true, call: callService });
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
  connectTestRuntime();
  await initLang();
  await enter();
  // The tests expect this app where the route names none, or one that isn't found.
  addApp("home", {}, { asDefault: true });
  addApp("notes");
  addApp("board");
  addApp("wiki", { appType: "browser", webViewUrl: "https://wiki.example/" });
  addDefaultApp();
  fetchServerExtensions();
});
afterEach(() => {
  detachServerExtensions();
  closeAllApp();
});

test("the route decides which app is shown", async () => {
  await openRoute("exts");
  draw(<AppsIndex />);
  await vi.waitFor(() => expect(getRoutePath()).toBe("#/exts/app/home"));
  await go("exts/app/notes");
  await showsApp("notes");
  // The view gets the opened app behind a proxy, so that has to be taken off before comparing.
  expect(getSubject(given.get("notes") ?? {})).toBe(getOpenedApp("notes"));
  await go("exts/app/wiki", "#/exts/app/notes");
  // The same link has to work again after the route was put back, which is why the calls are
  // counted over both times.
  await go("exts/app/wiki", "#/exts/app/notes");
  expect(openExternal).toHaveBeenCalledTimes(2);

  // The list of the server only comes after the login.
  await go("exts/app/late");
  // An unknown app isn't given up yet: the route stays, but there is no tab for it.
  expect(tabs()).toEqual(["home", "notes"]);
  const list = [{ name: "late", type: "app", webViewUrl: "https://a.b/" }];
  const message = SocketMessage.receive({ method: "extensionGetList", data: list });
  const handler = socket.getHandler("extensionGetList");
  // Hands the list straight to the handler, as if the server had sent it.
  if (message && typeof handler === "function") handler(message, socket);
  await vi.waitFor(() => expect(tabs()).toEqual(["home", "notes", "late"]));
  const disabled = { name: "off", type: "app", version: "1" };
  triggerExtensionChange(createExtension(disabled, { disabled: true }), "add");
  // Now that the list has arrived, an unknown name leads to the default app with a message. A
  // disabled app is treated like a missing one. Each round starts from "notes", so that the way to
  // "home" is a real change.
  for (const name of ["missing", "off"]) {
    await go("exts/app/notes");
    await go(`exts/app/${name}`, "#/exts/app/home");
    await vi.waitFor(() => expect(document.body.textContent).toContain(`没有找到应用“${name}”`));
  }
});

test("hidden apps keep their place and their state, but not the keyboard", async () => {
  await openRoute("exts/app/notes");
  draw(<AppsIndex />);
  await showsApp("notes");
  const notes = field("notes");
  await userEvent.type(notes as HTMLElement, "milk");
  const removed: Node[] = [];
  const pages = new MutationObserver((changes) => {
    for (const { removedNodes } of changes) removed.push(...removedNodes);
  });
  // Watches only the direct children, which are the pages. A page that is taken out and put back
  // would be noted too, while changes inside a page are not.
  pages.observe(notes?.closest(".app-exts-page")?.parentElement as Node, { childList: true });
  await go("exts/app/board");
  await showsApp("board");
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  // A page of the web that is moved loads anew.
  expect(removed).toEqual([]);
  // Gives the focus to the shown app again, so that hiding the whole area has something to take
  // away.
  field("board")?.focus();
  draw(<AppsIndex hidden />);
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  draw(<AppsIndex />);
  // The first such button closes "notes", although the tab of "home" comes before it.
  await userEvent.click(stage.querySelector("[title=关闭]") as Element);
  await vi.waitFor(() => expect(tabs()).toEqual(["home", "board"]));
  // Closing, unlike hiding, removes the page from the document, and the app that was shown stays.
  expect([notes?.isConnected, shown()]).toEqual([false, ["board"]]);
  pages.disconnect();
});

test("the keyboard returns from a hidden app to where it was, also if the apps are drawn again at that moment", async () => {
  await openRoute("exts/app/notes");
  draw(<AppsIndex />);
  await showsApp("notes");
  // Plays the page inside an app that takes the focus by itself, although the app is hidden.
  const taker = document.createElement("iframe");
  field("notes")?.after(taker);
  // Lies outside the drawn area, like a field elsewhere in the window to which the focus has to
  // return.
  const sendBox = document.body.appendChild(document.createElement("input"));
  onTestFinished(() => sendBox.remove());
  draw(<AppsIndex hidden />);
  // The first round does nothing in between. The second draws the hidden area again just after the
  // focus was taken, which must not make it forget the field.
  for (const drawAgain of [() => {}, () => draw(<AppsIndex hidden />)]) {
    sendBox.focus();
    taker.contentWindow?.focus();
    // Makes sure that the focus was really taken, as the wait below would otherwise succeed at
    // once.
    expect(document.activeElement === taker).toBe(true);
    drawAgain();
    await vi.waitFor(() => expect(document.activeElement === sendBox).toBe(true));
  }
});

test("an app that fails while it is drawn leaves the others alone, and is drawn again once it is mended", async () => {
  const stop = followChanges();
  const MainView = () => {
    throw new Error("broken");
  };
  // Takes the place of the working app with this name from the setup.
  addApp("notes", {}, { module: { MainView } });
  await openRoute("exts/app/notes");
  draw(<AppsIndex />);
  await vi.waitFor(() => expect(shown()[0]).toContain("Something went wrong"));
  await go("exts/app/board");
  await showsApp("board");
  await go("exts/app/notes");
  // The new version has the usual view. It must appear without another change of the route, which
  // already names this app.
  addApp("notes", { version: "2" });
  await showsApp("notes");
  stop();
});
