/** Embedded pages (`<webview>`) in a real browser. */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "@host/testing/application";
import { findDialog, inLastPage } from "@host/testing/dialog";
import { openPointer } from "@host/testing/pointer";
import { startWebSite, type WebSite } from "@host/testing/web-site";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";

/** Its script would cover the window with dialogs. */
const pdf = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R /OpenAction 5 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 400 400] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Link /Rect [0 0 400 400] /A <</S /URI /URI (https://example.com/pdf)>>>> endobj
5 0 obj <</S /JavaScript /JS (for (;;) app.alert("again");)>> endobj
trailer <</Root 1 0 R>>`;

const page = (title: string, body = "") => `<!doctype html><title>${title}</title>
  <link rel="icon" href="/${title}.png"><script>seen = typeof bridged</script>
  <body style="margin: 0">${body}`;

/** Takes the place of the desktop's file dialog: notes its arguments and waits for a path. */
const DIALOG = `#!/bin/sh
cd "$(dirname "$0")"
echo "$@" >> questions
until [ -e answer ]; do sleep 0.05; done
cat answer
rm answer
`;

let site: WebSite;
let application: TestApplication;
let app: RunningApplication;

beforeAll(async () => {
  site = await startWebSite({
    "/first": page("first", '<a id="next" href="/strict" target="_top">Next</a>'),
    "/strict": {
      body: page("strict"),
      headers: {
        "X-Frame-Options": "DENY",
        "Content-Security-Policy": "default-src 'unsafe-inline'; frame-ancestors 'none'",
      },
    },
    "/windows": page("windows", '<a id="link" href="/linked" target="_blank">Link</a>'),
    "/no-pdf": {
      body: page("no-pdf", '<a id="link" href="/linked" target="_blank">Link</a>'),
      type: "application/pdf, text/html",
    },
    "/login": {
      body: page("login", '<script>document.cookie = "script=1; SameSite=Strict"</script>'),
      headers: {
        "Set-Cookie": [
          "lax=1; SameSite=Lax; HttpOnly",
          "strict=1; SameSite=Strict",
          "none=1; SameSite=None; Secure",
        ],
      },
    },
    "/mia": { headers: { "Set-Cookie": "name=mia; Path=/people" } },
    "/tom": { headers: { "Set-Cookie": "name=tom; Path=/people" } },
    "/logout": { headers: { "Set-Cookie": "name=; Max-Age=0; Path=/people" } },
    "/people": page("people", '<iframe src="/people/edit"></iframe>'),
    "/people/edit": page(
      "edit",
      "<script>addEventListener('pagehide', () => navigator.sendBeacon('/people/save'))</script>",
    ),
    "/home": page("home"),
    get "/away"() {
      const Location = `${site.origin.replace("//", "//name@")}/from-redirect`;
      return { status: 307, headers: { Location } };
    },
    "/nested": page("nested", "<iframe></iframe>"),
    "/editor": page("editor", '<textarea style="position: fixed; inset: 0">word</textarea>'),
    "/file.pdf": { body: pdf, type: "application/pdf" },
    "/file.bin": { body: "bytes", type: "application/octet-stream" },
    "/form": page("form", '<form action="/file.pdf" method="post"></form>'),
    "/downloads": page(
      "downloads",
      `<button style="position: fixed; inset: 0" onclick="save('a'); save('b'); save('c')"></button>
      <script>
        function save(name) {
          const href = URL.createObjectURL(new Blob([name]));
          Object.assign(document.createElement("a"), { href, download: name }).click();
        }
        save("first");
        save("second");
      </script>`,
    ),
    /** Looks like a PDF file at first. */
    get "/changing"() {
      const { requests } = site;
      const isFirst = requests.filter(({ path }) => path === "/changing").length === 1;
      return this[isFirst ? "/file.pdf" : "/downloads"] ?? null;
    },
    "/worker.js": {
      body: `let count = 0;
        addEventListener("fetch", (event) => {
          if (!event.request.url.endsWith("/file.pdf") || ++count === 1)
            return event.respondWith(fetch(event.request));
          const headers = { "Content-Type": "text/html" };
          event.respondWith(new Response("<script>isFree = true</script>", { headers }));
        });`,
      type: "text/javascript",
    },
    "/broken": null,
  });
  application = await prepareApplication();
  writeFileSync(join(application.folder, "preload.js"), "window.bridged = true;");
  mkdirSync(programs());
  writeFileSync(join(programs(), "zenity"), DIALOG, { mode: 0o755 });
  app = await application.start({
    env: {
      TAVRIX_BROWSER: application.browserWithCamera,
      PATH: `${programs()}:${process.env.PATH}`,
    },
  });
  await app.run(
    async ({ BrowserWindow, Menu }, url, preload) => {
      const window = new BrowserWindow({ width: 600, height: 400, x: 100, y: 100, frame: false });
      const { webContents } = window;
      const requests: string[] = [];
      Object.assign(globalThis, { requests });
      window.on("close", (event) => {
        event.preventDefault();
        requests.push("close");
      });
      webContents.on("will-navigate", (event) => event.preventDefault());
      webContents.on("will-attach-webview", (_event, preferences) => {
        preferences.preload = preload;
      });
      webContents.on("did-attach-webview", (_event, embedded) => {
        embedded.setWindowOpenHandler(({ url: wanted, disposition }) => {
          requests.push(`${disposition} ${wanted}`);
          return { action: "deny" };
        });
        embedded.on("context-menu", () => Menu.buildFromTemplate([{ role: "cut" }]).popup());
      });
      await window.loadURL(url);
    },
    application.pageUrl(),
    join(application.folder, "preload.js"),
  );
  await runInPage("document.body.innerHTML = ''; document.body.style.margin = 0; window.mark = 1;");
});
afterAll(async () => {
  await application?.stop();
  site?.stop();
});
afterEach(() => runInPage("view.remove();"));

const programs = () => join(application.folder, "programs");

const runInPage = (code: string): Promise<unknown> =>
  app.run(
    ({ BrowserWindow }, body) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(body, true),
    `(async () => { ${code} })()`,
  );

/** Runs code in the embedded page. */
const runInside = (code: string): Promise<unknown> =>
  runInPage(`return view.executeJavaScript(${JSON.stringify(code)}, true);`);

/** Adds an embedded page and waits until it has loaded. Its events are collected in `events`. */
async function embed(path: string, attributes: Record<string, string> = {}): Promise<void> {
  await runInPage(`
    window.view = document.createElement("webview");
    window.events = [];
    for (const name of ["did-start-loading", "did-stop-loading", "did-finish-load", "dom-ready",
      "did-fail-load", "did-navigate", "will-navigate", "page-title-updated", "page-favicon-updated"])
      view.addEventListener(name, (event) => {
        const { url, title, favicons, errorCode } = event;
        events.push([name, url ?? title ?? favicons ?? errorCode].flat().filter(Boolean).join(" "));
      });
    view.style.cssText = "position: fixed; inset: 0";
    document.body.append(view);
    const loaded = new Promise((resolve) => view.addEventListener("did-stop-loading", resolve));
    const attributes = ${JSON.stringify({ ...attributes, src: new URL(path, site.origin) })};
    for (const [name, value] of Object.entries(attributes)) view.setAttribute(name, value);
    await loaded;`);
}

const load = (path: string) =>
  runInPage(`await view.loadURL(${JSON.stringify(new URL(path, site.origin))});`);

/** Everything that pages have requested since the last call. */
const takeRequests = () =>
  app.run(() => (Reflect.get(globalThis, "requests") as string[]).splice(0));

const countRequests = () => app.run(() => (Reflect.get(globalThis, "requests") as string[]).length);

const use = (...steps: (string | number)[]) =>
  execFileSync("xdotool", steps.map(String), {
    env: { ...process.env, DISPLAY: application.display },
  });

test("a page is embedded after its bridge script, and reports its loading events", async () => {
  await embed("/first", { useragent: "Client/1" });
  expect(await runInPage("return events.splice(0);")).toEqual([
    "did-start-loading",
    `did-navigate ${site.origin}/first`,
    "page-title-updated first",
    `page-favicon-updated ${site.origin}/first.png`,
    "dom-ready",
    "did-finish-load",
    "did-stop-loading",
  ]);
  expect(await runInside("[seen, navigator.userAgent]")).toEqual(["boolean", "Client/1"]);
  await runInside("document.title = 'long'.repeat(1e6)");
  await waitUntil("the title", () => runInPage("return view.getTitle().startsWith('long');"));
  expect(await runInPage("events.length = 0; return view.getTitle().length;")).toBe(4096);

  // A page that doesn't want to be in a frame, through a link that leaves frames.
  await runInside("next.click()");
  await waitUntil("the next page", () => runInPage("return events.includes('did-stop-loading');"));
  expect(await runInPage("return [events[1], view.getTitle(), view.canGoBack()];")).toEqual([
    `will-navigate ${site.origin}/strict`,
    "strict",
    true,
  ]);
  await runInPage("view.goBack();");
  await waitUntil("the first page", () => runInPage("return view.getTitle() === 'first';"));
  expect(await runInPage("return [view.canGoBack(), view.canGoForward()];")).toEqual([false, true]);
});

test("errors have Chromium's codes, and the page can be loaded again", async () => {
  await embed("/broken");
  expect(await runInPage("return events;")).toEqual([
    "did-start-loading",
    "did-fail-load -324",
    "did-stop-loading",
  ]);
  const open = (url: string) => runInPage(`await view.loadURL("${url}");`);
  await expect(open("file:///etc/hostname")).rejects.toThrow("-301");
  await load("/home");
  expect(await runInPage("return view.getTitle();")).toBe("home");

  // Even before the browser's error page has appeared.
  const codes = await runInPage(`
    return new Promise((resolve) => {
      const codes = [];
      view.addEventListener("did-fail-load", ({ errorCode }) => {
        if (codes.push(errorCode) === 3) resolve(codes);
        else view.reload();
      });
      view.loadURL("${site.origin}/broken").catch(() => {});
    });`);
  expect(codes).toEqual([-324, -324, -324]);
});

test.each([
  ["a page", "/windows"],
  ["a page that claims to be a PDF file, too", "/no-pdf"],
])("new windows are refused and reported: %s", async (_, path) => {
  await embed(path);
  expect(await runInside("link.click(); String(open('krt:command', '_blank'))")).toBe("null");
  await waitUntil("both requests", async () => (await countRequests()) === 2);
  expect(await takeRequests()).toEqual([
    `foreground-tab ${site.origin}/linked`,
    "foreground-tab krt:command",
  ]);
});

test("workers run, in embedded pages and in our own", async () => {
  await embed("/home");
  const start = `new Promise((resolve) => {
    const code = URL.createObjectURL(new Blob(["postMessage('runs')"]));
    new Worker(code).onmessage = ({ data }) => resolve(data);
  })`;
  expect([await runInside(start), await runInPage(`return ${start};`)]).toEqual(["runs", "runs"]);
});

test("the frames of a page are listed, with the origins of empty ones", async () => {
  const listFrames = () =>
    app.run(({ webContents }) =>
      webContents
        .getAllWebContents()
        .filter((contents) => contents.getType() === "webview")
        .flatMap(({ mainFrame }) => mainFrame.framesInSubtree)
        .map(({ url, origin }) => `${origin} ${url}`)
        .sort(),
    );
  const other = site.origin.replace("127.0.0.1", "localhost");
  await embed("/home");
  const addFrame = (src: string) =>
    runInside(
      `document.body.append(Object.assign(document.createElement("iframe"), { src: "${src}" }))`,
    );
  await addFrame(`${other}/nested`);
  const home = `${site.origin} ${site.origin}/home`;
  const nested = [`${other} about:blank`, `${other} ${other}/nested`];
  await expect.poll(listFrames).toEqual([home, ...nested]);
  await runInside("document.querySelector('iframe').remove()");
  await expect.poll(listFrames).toEqual([home]);
  // Shows an error page, but has the rights of its address.
  await addFrame("/broken");
  await expect.poll(listFrames).toEqual([home, `null ${site.origin}/broken`]);
  await load(`${other}/nested`);
  await expect.poll(listFrames).toEqual(nested);
  await load("/home");
  await expect.poll(listFrames).toEqual([home]);
});

test("a login is shared with the next view, but not with one that has its own session", async () => {
  await embed("/login");
  await runInPage("view.remove();");
  await embed("/home");
  const readCookies = () => site.requests.findLast(({ path }) => path === "/home")?.cookie;
  expect(readCookies()?.split("; ").sort()).toEqual(["lax=1", "none=1", "script=1", "strict=1"]);
  await runInPage("view.remove();");
  await embed("/home", { partition: "chat-file" });
  expect(readCookies()).toBe("");
  expect(await runInside("try { document.cookie } catch { 'none' }")).toBe("none");
});

test("what a page saves when it is closed is sent with the login of its session", async () => {
  for (const [path, partition] of [
    ["/mia", "persist:mia"],
    ["/tom", "persist:tom"],
    ["/people", "persist:mia"],
  ] as const) {
    await embed(path, { partition });
    await runInPage("view.remove();");
  }
  const saved = await waitUntil("the last request", () =>
    site.requests.find(({ path }) => path === "/people/save"),
  );
  expect(saved.cookie).toContain("name=mia");
});

test("after a logout, the next login of another session doesn't restore the old one", async () => {
  for (const [path, partition] of [
    ["/mia", "persist:mia"],
    ["/logout", "persist:mia"],
    ["/tom", "persist:tom"],
    ["/people", "persist:mia"],
  ] as const) {
    await embed(path, { partition });
    await runInPage("view.remove();");
  }
  expect(site.requests.findLast(({ path }) => path === "/people")?.cookie).not.toContain("name");
});

test("another site can link to a page with a login, but can't use the login itself", async () => {
  await embed("/login");
  const { origin } = site;
  const other = origin.replace("127.0.0.1", "localhost");
  const readCookies = (path: string) =>
    waitUntil(path, () => site.requests.findLast((request) => request.path === path)).then(
      ({ cookie }) => cookie.split("; ").sort().join(),
    );
  await runInside("void fetch('/from-own-site', { method: 'POST' })");
  expect(await readCookies("/from-own-site")).toBe("lax=1,none=1,script=1,strict=1");

  const send = (path: string) =>
    `fetch("${origin}${path}", { method: "POST", mode: "no-cors", credentials: "include" })`;
  await load(`${other}/home`);
  await runInside(`{
    ${send("/from-page")};
    new SharedWorker(URL.createObjectURL(new Blob(['${send("/from-worker")}'])));
    document.body.innerHTML = '<iframe src="${origin}/from-frame" referrerpolicy="no-referrer">';
    addEventListener("pagehide", () => navigator.sendBeacon("${origin}/from-closed-page"));
  }`);
  for (const path of ["/from-page", "/from-worker", "/from-frame"])
    expect([path, await readCookies(path)]).toEqual([path, "none=1"]);
  await runInPage("view.remove();");
  expect(await readCookies("/from-closed-page")).toBe("none=1");

  await embed(`${other}/home`);
  await runInside(`document.body.innerHTML = '<form method="post" action="${origin}/from-form">';
    document.forms[0].submit();`);
  expect(await readCookies("/from-form")).toBe("none=1");
  const shows = (path: string) =>
    waitUntil(`the page ${path}`, () =>
      runInPage(`return view.getURL().endsWith("${path}") && !view.isLoading();`),
    );
  // The form's answer would interrupt the next page.
  await shows("/from-form");
  await load(`${other}/home`);
  await runInside(`{
    document.head.innerHTML = '<meta name="referrer" content="no-referrer">';
    navigator.sendBeacon("/away");
    addEventListener("pagehide", () => {
      fetch("${origin}/from-left-page",
        { method: "POST", mode: "no-cors", credentials: "include", keepalive: true });
    });
    location = "${origin}/from-link";
  }`);
  expect(await readCookies("/from-link")).toBe("lax=1,none=1,script=1,strict=1");
  expect(await readCookies("/from-left-page")).toBe("none=1");
  expect(await readCookies("/from-redirect")).toBe("none=1");

  await shows("/from-link");
  // Many pages hide their address, also from their own site.
  await runInside(`{
    document.head.innerHTML = '<meta name="referrer" content="no-referrer">';
    fetch("/read-own");
    fetch("/change-own", { method: "POST" });
  }`);
  for (const path of ["/read-own", "/change-own"])
    expect(await readCookies(path)).toBe("lax=1,none=1,script=1,strict=1");

  // Messages in the application's own page contain pictures from anywhere.
  await runInPage(`new Image().src = "${origin}/from-message"`);
  expect(await readCookies("/from-message")).toBe("none=1");
});

test("the application can change the headers of requests, also of embedded pages", async () => {
  await app.run(({ session }) =>
    session.defaultSession.webRequest.onBeforeSendHeaders(
      { urls: ["*://*/changed*"] },
      ({ requestHeaders, webContents }, callback) =>
        callback({ requestHeaders: { ...requestHeaders, Cookie: webContents?.getType() ?? "" } }),
    ),
  );
  await embed("/home");
  await runInside(`fetch("/changed-inside")`);
  await runInPage(`await fetch("${site.origin}/changed", { mode: "no-cors" })`);
  const changed = site.requests.filter(({ path }) => path.startsWith("/changed"));
  expect(changed.map(({ cookie }) => cookie)).toEqual(["webview", "window"]);
});

test("an embedded page can't access our page, files or the camera", async () => {
  await embed("/home");
  const attempts = `
    const attempt = (act) => Promise.resolve().then(act).then(() => "reached", () => "refused");
    Promise.all([
      attempt(() => parent.document.body.id),
      attempt(() => { top.location = "/first"; }),
      attempt(() => fetch("file:///etc/hostname")),
      attempt(() => navigator.mediaDevices.getUserMedia({ video: true })),
      attempt(() => navigator.mediaDevices.getUserMedia({ audio: true })),
      Notification.requestPermission(),
      typeof bridge,
      typeof hostReport,
    ])`;
  expect(await runInside(attempts)).toEqual([
    ...Array(5).fill("refused"),
    "denied",
    "undefined",
    "undefined",
  ]);
  const query = `return (await navigator.permissions.query({ name: "notifications" })).state;`;
  expect(await runInPage(query)).toBe("granted");
});

test("keys and context menus work in the embedded page, also in a zoomed window", async () => {
  await app.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.webContents.setZoomFactor(1.25),
  );
  await embed("/editor");
  const read = () => runInside("document.querySelector('textarea').value");
  const hasFocus = () =>
    runInside("document.hasFocus() && document.activeElement.matches('textarea')");
  /** Clicks only reach what has been drawn. */
  const waitForMenu = async () => {
    await waitUntil("the menu", () => runInPage("return document.querySelector('[popover]');"));
    await runInPage("return new Promise((done) => requestAnimationFrame(() => setTimeout(done)));");
  };

  await waitUntil("the editor", () => {
    use("mousemove", 300, 300, "click", 1);
    return hasFocus();
  });
  use("key", "F5", "ctrl+n", "F1", "ctrl+a", "type", "new");
  await waitUntil("the text", async () => (await read()) === "new");
  use("key", "ctrl+a", "click", 3);
  await waitForMenu();
  await waitUntil("the menu's end", async () => {
    use("key", "Escape");
    return runInPage("return document.querySelector('[popover]') === null;");
  });
  await waitUntil("the focus", hasFocus);
  use("click", 3);
  await waitForMenu();
  use("mousemove", 330, 318, "click", 1);
  await waitUntil("the cut", async () => (await read()) === "");
  use("type", "more");
  await waitUntil("the text", async () => (await read()) === "more");
  expect(await runInPage("return mark;")).toBe(1);
});

test("PDF files are displayed, and their links request a new window", async () => {
  await embed("/file.pdf");
  await waitUntil("the link", async () => {
    use("mousemove", 450, 300, "click", 1);
    return (await countRequests()) > 0;
  });
  expect((await takeRequests())[0]).toBe("foreground-tab https://example.com/pdf");
  use("key", "F5");

  // The result of a form is requested once, although the browser shows no PDFs in a sandbox.
  await load("/form");
  await runInPage("events.length = 0;");
  await runInside("document.forms[0].submit()");
  await waitUntil("the result", () => runInPage("return events.includes('did-finish-load');"));
  const results = site.requests.filter(({ path }) => path === "/file.pdf");
  expect(results.map(({ method }) => method)).toEqual(["GET", "GET", "POST"]);

  await load("/home");
  expect(await runInside("document.title")).toBe("home");
  expect(await runInPage("return mark;")).toBe(1);

  await app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.close());
  await waitUntil("the window to ask", async () => (await takeRequests()).includes("close"));
});

test("a page can't replace a PDF file, which has no sandbox, by its service worker", async () => {
  await embed(`${site.origin.replace("127.0.0.1", "localhost")}/home`);
  await runInside(`navigator.serviceWorker.register("/worker.js")
    .then(() => navigator.serviceWorker.ready).then(() => {})`);
  await runInPage("events.length = 0; await view.loadURL(view.getURL());");
  await runInside("void setTimeout(() => { location = '/file.pdf'; })");
  await waitUntil("the file", () =>
    runInPage("return view.getURL().endsWith('.pdf') && events.at(-1) === 'did-stop-loading';"),
  );
  expect(await runInside("typeof isFree")).toBe("undefined");
});

test("a page that has a service worker is requested with its login", async () => {
  const origin = site.origin.replace("127.0.0.1", "localhost");
  await embed(`${origin}/login`);
  await runInside(`navigator.serviceWorker.register("/worker.js")
    .then(() => navigator.serviceWorker.ready).then(() => {})`);
  await load(`${origin}/home`);
  expect(site.requests.findLast(({ path }) => path === "/home")?.cookie).toContain("lax=1");
});

test("downloads ask one after the other, without a click only the first, and none after a refusal", async () => {
  const questions = join(programs(), "questions");
  const readQuestions = () =>
    existsSync(questions)
      ? (readFileSync(questions, "utf8").match(/\w+(?=\.\w+ --save)/g) ?? [])
      : [];
  const answer = (path: string) => writeFileSync(join(programs(), "answer"), path);
  const place = (name: string) => join(application.folder, `saved-${name}`);
  const readSaved = (name: string) =>
    waitUntil("the file", () => existsSync(place(name)) && readFileSync(place(name), "utf8"));
  const pointer = await openPointer(application.display);
  onTestFinished(pointer.close);
  const press = async () => {
    // The window is covered until the last dialog has ended.
    await pointer.pointAt([300, 300], "page");
    pointer.use("click", 1);
  };

  await embed("/downloads");
  await expect.poll(readQuestions).toEqual(["first"]);
  await waitUntil("the refusal", () => app.log().includes("Refused a download"));
  answer(place("first"));
  expect(await readSaved("first")).toBe("first");

  await press();
  await expect.poll(readQuestions).toEqual(["first", "a"]);
  answer(place("a"));
  expect(await readSaved("a")).toBe("a");
  await expect.poll(readQuestions).toEqual(["first", "a", "b"]);
  answer("");
  await waitUntil("the end of the dialog", () => !existsSync(join(programs(), "answer")));
  await press();
  await expect.poll(readQuestions).toEqual(["first", "a", "b", "a"]);
  await runInPage("view.remove();");
  answer(place("a"));

  // The address itself can be a download.
  await embed("/file.bin");
  await expect.poll(readQuestions).toEqual(["first", "a", "b", "a", "file"]);
  answer("");
  await waitUntil("the end of the dialog", () => !existsSync(join(programs(), "answer")));
  await runInside(`void setTimeout(() => { location = "${site.origin}/changing"; })`);
  await waitUntil("the page", () => runInPage("return view.getTitle() === 'downloads';"));

  await runInPage(
    "Object.assign(document.createElement('a'), { href: 'data:,', download: 'own' }).click();",
  );
  await expect.poll(readQuestions).toEqual(["first", "a", "b", "a", "file", "own"]);
  answer("");
});

test("a message says that a download can't be saved", async () => {
  await embed("/file.bin");
  await runInPage("globalThis.$lang = { string: (name) => 'text of ' + name };");
  writeFileSync(join(programs(), "answer"), join(application.folder, "missing", "file"));
  await findDialog(app, (...steps) => use(...steps).toString());
  const text = await inLastPage(app, "document.body.innerText");
  expect(text).toMatch(/^file\.bin\s+text of error.ENOENT\s+OK$/);
  use("key", "Return");
  await waitUntil(
    "the end of the message",
    async () => !(await inLastPage(app, "globalThis.page")),
  );
});

test("a local page can use its styles, scripts, pictures and sounds, and has its own storage", async () => {
  const folder = join(application.folder, "page");
  const write = (name: string, content: string | Buffer) =>
    writeFileSync(join(folder, name), content);
  mkdirSync(folder);
  write(
    "index.html",
    `<!doctype html><link rel="stylesheet" href="own.css"><img src="own.svg">
    <a href="second.html?a#b">Next</a><script type="module" src="own.js"></script>`,
  );
  write("own.css", "a { color: rgb(1, 2, 3) }");
  write("own.svg", '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>');
  write(
    "own.js",
    'document.title = "own"; localStorage.visits = Number(localStorage.visits ?? 0) + 1;',
  );
  write("second.html", "<title>second</title>");
  write("own.pdf", pdf);
  // Longer than the part that is read at once.
  const samples = 6_000_000;
  const head = Buffer.from("RIFF    WAVEfmt                     data    ", "latin1");
  head.writeUInt32LE(samples + 36, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt32LE(0x0001_0001, 20);
  head.writeUInt32LE(8000, 24);
  head.writeUInt32LE(8000, 28);
  head.writeUInt32LE(0x0008_0001, 32);
  head.writeUInt32LE(samples, 40);
  write("own.wav", Buffer.concat([head, Buffer.alloc(samples, 128)]));
  const address = (name: string) => pathToFileURL(join(folder, name)).href;

  await embed(address("index.html"), { partition: "persist:own" });
  expect(
    await runInside(`[document.title, document.images[0].naturalWidth, localStorage.visits,
      getComputedStyle(document.links[0]).color, typeof bridged]`),
  ).toEqual(["own", 7, "1", "rgb(1, 2, 3)", "boolean"]);
  // The part that is read at once ends shortly after this second.
  const readSound = `new Promise((resolve) => {
    const sound = Object.assign(new Audio("own.wav"), { muted: true, playbackRate: 16 });
    sound.onerror = () => resolve("error");
    sound.onloadedmetadata = () => { sound.currentTime = 523; };
    sound.ontimeupdate = () => sound.currentTime > 526 && resolve(sound.duration);
    sound.play();
  })`;
  expect(await runInside(readSound)).toBe(samples / 8000);
  const readPart = `fetch("own.wav", { headers: { Range: "bytes=8-11" } }).then((part) => part.text())`;
  expect(await runInside(readPart)).toBe("WAVE");

  await runInside("document.links[0].click()");
  await waitUntil("the second page", () => runInPage("return view.getTitle() === 'second';"));
  expect(await runInPage("return view.getURL();")).toBe(`${address("second.html")}?a#b`);
  await expect(load(address("none.html"))).rejects.toThrow("-6");

  await load(address("own.pdf"));
  await load(address("index.html"));
  expect(await runInside("document.title")).toBe("own");
  // In any spelling: a page with a file's own address would have the origin of ours.
  await load(address("second.html").replace("file://", "FILE://other"));
  expect(await runInside("[document.title, location.protocol]")).toEqual(["second", "http:"]);

  // Other sessions have other storage, and the frame's own address leads nowhere.
  const origin = await runInside("origin");
  await runInPage("view.remove();");
  await embed(address("index.html"), { partition: "persist:other" });
  expect(await runInside("localStorage.visits")).toBe("1");
  const copied = `${origin}${new URL(address("index.html")).pathname}`;
  await expect(load(copied)).rejects.toThrow("-312");
});
