import { spawn } from "node:child_process";
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { findBrowser } from "./engine/program";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";
import { createCaptureOperations } from "./x11/capture";
import { openConnection, type XConnection } from "./x11/connection";

let application: TestApplication;
let app: RunningApplication;
let desktop: XConnection;

beforeAll(async () => {
  application = await prepareApplication();
  app = await application.start();
  desktop = await openConnection(application.display);
});
afterAll(async () => {
  desktop?.client.terminate();
  await application?.stop();
});
afterEach(() =>
  app.run(({ BrowserWindow }) => {
    for (const window of BrowserWindow.getAllWindows()) window.destroy();
  }),
);

type Options = Electron.BrowserWindowConstructorOptions;

/** Opens a window that records its events, and returns its id. */
async function openWindow(options: Options = {}) {
  return app.run(
    async ({ BrowserWindow }, url, given) => {
      const window = new BrowserWindow(given);
      const events: string[] = [];
      Object.assign(window, { events });
      const emit = window.emit.bind(window);
      window.emit = (name: string, ...args: unknown[]) => {
        events.push(name);
        return emit(name as "show", ...(args as []));
      };
      await window.loadURL(`${url}${window.id}`);
      return window.id;
    },
    application.pageUrl("?ENTRY=main&WIN_NAME=main-"),
    { width: 700, height: 500, frame: false, ...options },
  );
}

const readEvents = (id: number) =>
  app.run(
    ({ BrowserWindow }, window) =>
      (BrowserWindow.fromId(window) as unknown as { events: string[] } | null)?.events ?? [],
    id,
  );

const runInPage = (id: number, code: string) =>
  app.run(
    ({ BrowserWindow }, window, script) =>
      BrowserWindow.fromId(window)?.webContents.executeJavaScript(script, true),
    id,
    code,
  );

const countWindows = () => app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().length);

const listDesktopWindows = () => desktop.readNumbers(desktop.root, "_NET_CLIENT_LIST");

/** Simulates a click on the window manager's close button. */
async function clickClose(id: number) {
  const source = await app.run(
    ({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.getMediaSourceId() ?? "",
    id,
  );
  const xWindow = Number(source.split(":")[1]);
  // The window manager ignores requests for a window that it doesn't show yet.
  await waitUntil("the window", async () => (await listDesktopWindows()).includes(xWindow));
  await desktop.tellManager(xWindow, "_NET_CLOSE_WINDOW", [0, 2, 0, 0, 0]);
}

test("a hidden window loads without appearing, and is later shown in its requested state", async () => {
  const id = await openWindow({ show: false, minWidth: 300, minHeight: 200, title: "A" });
  expect(await listDesktopWindows()).toEqual([]);
  expect(await runInPage(id, "[document.title, innerWidth, innerHeight, isSecureContext]")).toEqual(
    ["Little page", 700, 500, true],
  );

  await app.run(({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.show(), id);
  const xWindow = await waitUntil("the window", async () => (await listDesktopWindows())[0]);
  expect(await desktop.readNumbers(xWindow, "_NET_FRAME_EXTENTS")).toEqual([0, 0, 0, 0]);
  await waitUntil("the smallest size", async () => {
    const hints = await desktop.readNumbers(xWindow, "WM_NORMAL_HINTS");
    return hints[5] === 300 && hints[6] === 200;
  });
  expect((await desktop.readProperty(xWindow, "_NET_WM_NAME")).data.toString()).toBe("Little page");
});

test("a window that is larger than its display is made to fit it", async () => {
  const id = await openWindow({ width: 3000, height: 2000, minWidth: 2500 });
  const { x, y, width, height } = await app.run(
    ({ screen }) => screen.getPrimaryDisplay().workArea,
  );
  await waitUntil("the smaller window", async () => {
    const shown = await runInPage(id, "[screenX, screenY, innerWidth, innerHeight]");
    return String(shown) === String([x, y, width, height]);
  });
});

test("the window's state follows the application and the desktop", async () => {
  const id = await openWindow();
  await waitUntil("the focus", async () => (await readEvents(id)).includes("focus"));
  const change = (method: string, ...args: unknown[]) =>
    app.run(
      ({ BrowserWindow }, window, name, values) => {
        const target = BrowserWindow.fromId(window) as unknown as Record<string, unknown>;
        (target[name] as (...values: unknown[]) => void)(...values);
      },
      id,
      method,
      args,
    );
  const read = () =>
    app.run(({ BrowserWindow }, window) => {
      const shown = BrowserWindow.fromId(window);
      return shown && [shown.isVisible(), shown.isMaximized(), shown.isFullScreen()];
    }, id);

  for (const [method, args, event, states] of [
    ["maximize", [], "maximize", [true, true, false]],
    ["unmaximize", [], "unmaximize", [true, false, false]],
    ["setFullScreen", [true], "enter-full-screen", [true, false, true]],
    ["setFullScreen", [false], "leave-full-screen", [true, false, false]],
    ["minimize", [], "minimize", [true, false, false]],
    ["restore", [], "restore", [true, false, false]],
    ["hide", [], "hide", [false, false, false]],
    ["show", [], "show", [true, false, false]],
  ] as const) {
    const before = (await readEvents(id)).filter((name) => name === event).length;
    await change(method, ...args);
    await waitUntil(event, async () => {
      const events = await readEvents(id);
      return events.filter((name) => name === event).length > before;
    });
    expect([method, await read()]).toEqual([method, states]);
  }

  await change("setSize", 640, 480);
  await waitUntil("the new size in the page", async () => {
    const size = (await runInPage(id, "[innerWidth, innerHeight]")) as number[];
    return size[0] === 640 && size[1] === 480;
  });
  expect(
    await app.run(({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.getSize(), id),
  ).toEqual([640, 480]);
});

test("a window keeps its states if a busy desktop notices only later that it was hidden", async () => {
  const id = await openWindow({ skipTaskbar: true });
  await app.run(({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.maximize(), id);
  const count = async (name: string) =>
    (await readEvents(id)).filter((event) => event === name).length;
  await waitUntil("the focus", () => count("focus"));
  await waitUntil("the full size", () => count("maximize"));

  application.windowManager?.kill("SIGSTOP");
  await app.run(({ BrowserWindow }, window) => {
    BrowserWindow.fromId(window)?.hide();
    BrowserWindow.fromId(window)?.show();
  }, id);
  await waitUntil("the second request to show", async () => (await count("show")) === 2);
  application.windowManager?.kill("SIGCONT");
  await waitUntil("the focus", async () => (await count("focus")) === 2);
  const names = ["_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_SKIP_TASKBAR"];
  const states = await Promise.all(names.map(desktop.atom));
  const [xWindow = 0] = await listDesktopWindows();
  await waitUntil("both states", async () => {
    const present = await desktop.readNumbers(xWindow, "_NET_WM_STATE");
    return states.every((state) => present.includes(state));
  });
});

test("clicking the close button can be cancelled; reloading doesn't count as closing", async () => {
  const id = await openWindow();
  await app.run(({ BrowserWindow }, window) => {
    const asked = BrowserWindow.fromId(window);
    asked?.once("close", (event) => event.preventDefault());
  }, id);
  await runInPage(id, "location.reload()");
  await waitUntil("the page's second load", () =>
    runInPage(id, "performance.navigation.type === 1 && document.readyState === 'complete'"),
  );
  expect(await readEvents(id)).not.toContain("close");

  await clickClose(id);
  await waitUntil("the question", async () => (await readEvents(id)).includes("close"));
  expect(await runInPage(id, "1 + 1")).toBe(2);
  await clickClose(id);
  await waitUntil("the end of the window", async () => (await countWindows()) === 0);
});

test("a crashed page can be loaded again, and doesn't prevent closing", async () => {
  const id = await openWindow();
  const gone = app.run(
    ({ BrowserWindow }, window) =>
      new Promise((resolve) => {
        const contents = BrowserWindow.fromId(window)?.webContents;
        contents?.once("render-process-gone", (_, { reason }) => resolve(reason));
        contents?.forcefullyCrashRenderer();
      }),
    id,
  );
  expect(await gone).toBe("crashed");
  await app.run(async ({ BrowserWindow }, window) => {
    const contents = BrowserWindow.fromId(window)?.webContents;
    const loaded = new Promise<void>((resolve) =>
      contents?.once("did-finish-load", () => resolve()),
    );
    contents?.reload();
    await loaded;
  }, id);
  expect(await runInPage(id, "document.title")).toBe("Little page");
});

test("a page can open its own child window and access it, but no other window", async () => {
  const id = await openWindow();
  await app.run(({ BrowserWindow }, window) => {
    BrowserWindow.fromId(window)?.webContents.setWindowOpenHandler(({ url, disposition }) =>
      disposition === "new-window" && url.startsWith("file:")
        ? {
            action: "allow",
            overrideBrowserWindowOptions: { width: 400, height: 300, frame: false },
          }
        : { action: "deny" },
    );
  }, id);
  await runInPage(
    id,
    `window.shared = { live: 1 };
     window.child = open(location.pathname + "?ENTRY=gallery&WIN_NAME=gallery", "gallery", "width=1");
     open("https://example.com/") === null && open("https://example.com/", "", "width=1") === null`,
  ).then((isRefused) => expect(isRefused).toBe(true));
  await waitUntil("the child's page", () =>
    runInPage(id, "child.document.readyState === 'complete' && !!child.bridge"),
  );
  const [, child] = await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows().map((window) => window.id),
  );
  expect(await runInPage(child ?? 0, "opener.shared.live = 2, [innerWidth, innerHeight]")).toEqual([
    400, 300,
  ]);
  expect(await runInPage(id, "shared.live")).toBe(2);
  await runInPage(child ?? 0, "setTimeout(() => close()), 0");
  await waitUntil("the end of the child", async () => (await countWindows()) === 1);
  expect(await runInPage(id, "child.closed")).toBe(true);
});

test("a child window appears although a picture in its page never arrives", async () => {
  const silent = createServer().listen(0, "127.0.0.1");
  onTestFinished(() => void silent.close());
  await once(silent, "listening");
  const { port } = silent.address() as AddressInfo;
  const page = fileURLToPath(new URL("endless.html", application.pageUrl()));
  writeFileSync(page, `<img src="http://127.0.0.1:${port}">`);
  const id = await openWindow();
  await app.run(
    ({ BrowserWindow }, window) =>
      new Promise<void>((resolve, reject) => {
        const contents = BrowserWindow.fromId(window)?.webContents;
        contents?.once("did-create-window", (child) => child.once("show", () => resolve()));
        contents?.executeJavaScript('void open("endless.html", "", "width=1")').catch(reject);
      }),
    id,
  );
});

test("edit commands are applied to the page", async () => {
  const id = await openWindow();
  await runInPage(id, "text.focus()");
  const edit = (command: "selectAll" | "copy" | "cut" | "paste" | "undo") =>
    app.run(
      ({ BrowserWindow }, window, name) => BrowserWindow.fromId(window)?.webContents[name](),
      id,
      command,
    );
  await edit("selectAll");
  await edit("cut");
  await waitUntil("the cut", async () => (await runInPage(id, "text.value")) === "");
  await edit("paste");
  await edit("paste");
  await waitUntil("the text", async () => (await runInPage(id, "text.value")) === "TextText");
});

test("a zoomed page fills its window, also after resizing", async () => {
  const id = await openWindow();
  await runInPage(id, "document.documentElement.style.background = 'red'");
  const { captureArea } = createCaptureOperations(desktop);
  const look = async (x: number, y: number) => {
    const area = { x, y, width: 5, height: 5 };
    return Buffer.from(await captureArea(area, area)).toString("base64");
  };
  const change = (width: number, zoom: number) =>
    app.run(
      ({ BrowserWindow }, window, newWidth, factor) => {
        BrowserWindow.fromId(window)?.webContents.setZoomFactor(factor);
        BrowserWindow.fromId(window)?.setSize(newWidth, 500);
      },
      id,
      width,
      zoom,
    );
  for (const [width, zoom, inner] of [
    [700, 2, 350],
    [600, 2, 300],
    [600, 1, 600],
  ] as const) {
    await change(width, zoom);
    await waitUntil(`${inner} pixels`, () => runInPage(id, `innerWidth === ${inner}`));
    const { x, y } = await app.run(
      ({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.getBounds() ?? { x: 0, y: 0 },
      id,
    );
    await waitUntil(
      "the same color in two corners",
      async () => (await look(x + 2, y + 2)) === (await look(x + width - 10, y + 490)),
    );
  }
});

test("a browser window that doesn't belong to the application is closed immediately", async () => {
  const id = await openWindow();
  const profile = join(application.userData, "engine");
  const args = [`--user-data-dir=${profile}`, "--no-sandbox", "--app=file:///etc/hostname"];
  spawn(findBrowser(), args, { env: { ...process.env, DISPLAY: application.display } });
  await waitUntil("the log", () => app.log().includes("isn't ours"));
  await waitUntil("the end of the other window", async () => {
    const left = await desktop.readNumbers(desktop.root, "_NET_CLIENT_LIST");
    return left.length === 1;
  });
  expect(await runInPage(id, "document.title")).toBe("Little page");
});

test("a window can be opened after the last one was closed, and the numbers continue", async () => {
  const first = await openWindow();
  await app.run(({ BrowserWindow }, window) => BrowserWindow.fromId(window)?.destroy(), first);
  await new Promise((resolve) => setTimeout(resolve, 500));
  const second = await openWindow();
  expect(second).toBe(first + 1);
  const third = await openWindow();
  expect(await runInPage(third, "document.title")).toBe("Little page");
  expect(app.log()).not.toMatch(/error/i);
});
