import "@/platform/testing/bridge";
import "@/style/index.css";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { showConfirm } from "@/components/modal";
import { initLang } from "@/core/lang";
import type { AppExtension } from "@/exts/app-extension";
import { createExtension } from "@/exts/extension";
import { OpenedApp } from "@/exts/opened-app";
import { connectTestRuntime } from "@/exts/testing/runtime";
import { NavbarActiveIDContext } from "@/views/main/navbar-context";
import WebApp from ".";

vi.mock("@/components/modal", { spy: true });

const START = "https://board.example/start";
const { modules, refused } = connectTestRuntime();

function openBoard(members: object = {}, module: object = {}): OpenedApp {
  modules["/exts/board/main.js"] = module;
  const manifest = { name: "board", type: "app", version: "1", webViewUrl: START, main: "main.js" };
  const app = createExtension({ ...manifest, ...members }, { localPath: "/exts/board" });
  app.attach();
  return new OpenedApp(app as AppExtension);
}

/** Takes the place of the embedded page. */
const findPage = () => {
  const page = stage.querySelector("webview") as HTMLElement & HTMLWebViewElement;
  return Object.assign(page, {
    getWebContentsId: () => 5,
    getURL: () => START,
    loadURL: vi.fn(async () => undefined),
    executeJavaScript: async () => null,
  });
};

beforeEach(async () => {
  await initLang();
  vi.spyOn(console, "log").mockReturnValue();
  vi.mocked(showConfirm).mockReset().mockResolvedValue(true);
  refused.clear();
});

const CARD = "https://board.example/cards/5";

test.each([
  ["the page that is shown", START, true, {}, undefined, undefined],
  ["another page", CARD, false, {}, undefined, CARD],
  ["another page after the usual question", CARD, true, {}, `要打开 ${CARD} 吗？`, CARD],
  ["another page after a question of its own", CARD, "Go?", {}, "Go?", CARD],
  [
    "a page that the app's code chooses",
    CARD,
    false,
    { onRedirectInApp: () => START },
    undefined,
    START,
  ],
  [
    "a page that the app's code refuses",
    CARD,
    false,
    { onRedirectInApp: () => "" },
    undefined,
    undefined,
  ],
  [
    "a script that the app's code chooses",
    CARD,
    false,
    { onRedirectInApp: () => "javascript:0" },
    undefined,
    undefined,
  ],
])("a redirect to %s", async (_, url, confirm, module, question, loaded) => {
  const opened = openBoard({}, module);
  draw(<WebApp app={opened} />);
  await vi.waitFor(() => expect(opened.webview).toBe(stage.querySelector("webview")));
  const page = findPage();
  opened.redirect({ url, confirm });
  await vi.waitFor(() => {
    expect(vi.mocked(showConfirm).mock.calls.map(([text]) => text)).toEqual(
      [question].flatMap((it) => it ?? []),
    );
    expect(page.loadURL.mock.calls.flat()).toEqual([loaded].flatMap((it) => it ?? []));
  });
});

test("an app's code only gets the page's element with the right to the whole window", () => {
  const onWebviewDomReady = vi.fn();
  draw(<WebApp app={openBoard({}, { onWebviewDomReady })} />);
  const page = findPage();
  page.dispatchEvent(new Event("dom-ready"));
  refused.add("window.document");
  page.dispatchEvent(new Event("dom-ready"));
  const id = expect.any(String);
  expect(onWebviewDomReady.mock.calls).toEqual([[{ id, newWebview: page }], [{ id }]]);
});

test("a header can't cover the window, and only colours the window's buttons while they lie on it", () => {
  const appHeaderStyle = {
    ...{ position: "fixed", inset: 0, zIndex: 99999, height: "100vh", background: "navy" },
    windowControlBtnColor: "white; } body { display: none",
  };
  const opened = openBoard({ appHeaderStyle });
  const navbar = { originNavbarActiveID: "", setFinalNavbarActiveID: null };
  const drawFor = (finalNavbarActiveID: string) =>
    draw(
      <NavbarActiveIDContext value={{ ...navbar, finalNavbarActiveID }}>
        <WebApp app={opened} />
      </NavbarActiveIDContext>,
    );
  drawFor("board");
  const { right, bottom } = stage.getBoundingClientRect();
  expect(document.elementFromPoint(right - 5, bottom - 5)?.closest("header")).toBeNull();

  const colorOfButtons = () => document.body.style.getPropertyValue("--window-control-btn-color");
  expect(colorOfButtons()).toBe("");
  opened.app.setAppHeaderStyle({ windowControlBtnColor: "white" });
  drawFor("board/recent");
  expect(colorOfButtons()).toBe("white");
  drawFor("chats");
  expect(colorOfButtons()).toBe("");
});
