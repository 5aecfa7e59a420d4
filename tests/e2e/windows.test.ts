import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";

const running: Application[] = [];

/** Starts the application with empty pages, where only the bridge is loaded. */
async function start(options: Parameters<typeof startApplication>[0] = {}) {
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank" };
  const application = await startApplication({ env, ...options });
  running.push(application);
  await hasBridge(await application.page());
  return application;
}

/** Polls, since hidden pages draw no frames. */
const hasBridge = (page: Page) =>
  page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });

afterEach(async () => {
  for (const application of running.splice(0).reverse()) await application.stop();
});

const countLines = (application: Application, text: string): number =>
  application.log().split(text).length - 1;

async function answer(application: Application, button: "first" | "last"): Promise<void> {
  const box = await application.messageBox();
  await application.answer(await box.getByRole("button")[button]().innerText());
}

/** Requests to close a window, as clicks on its button do. Several ones count as a double click. */
async function clickClose(application: Application, name: string, times = 1): Promise<void> {
  const page = await application.page(name);
  await page.evaluate(async (clicks) => {
    await Promise.all(Array.from({ length: clicks }, () => shellAPI.currentWindow.close()));
  }, times);
}

async function openChild(application: Application, name: string, features: string): Promise<void> {
  const page = await application.page();
  await page.evaluate(
    ([windowName, text]) => {
      const query = new URLSearchParams({ ENTRY: "blank", WIN_NAME: windowName ?? "" });
      window.open(`${location.href.split("?")[0]}?${query}`, windowName, text);
    },
    [name, features],
  );
  await hasBridge(await application.page(name));
}

test("HTML inserted into a page can't run scripts, not even from another file", async () => {
  const application = await start();
  const page = await application.page();
  const refused = await page.evaluate(async () => {
    const directives: string[] = [];
    document.addEventListener("securitypolicyviolation", ({ violatedDirective }) =>
      directives.push(violatedDirective),
    );
    const markup = `<script>window.hit = 1</script><script src="dist/main.js"></script>
      <img src="data:," onerror="window.hit = 1"><object data="x"></object><base href="x:/">`;
    document.body.append(document.createRange().createContextualFragment(markup));
    while (directives.length < 5) await new Promise((resolve) => setTimeout(resolve, 20));
    return [...directives.sort(), "hit" in window, new Function("return 1")()];
  });
  expect(refused).toEqual([
    "base-uri",
    "object-src",
    "script-src-attr",
    "script-src-elem",
    "script-src-elem",
    false,
    1,
  ]);
});

test("a window only closes if its page agrees, and the last one ends the program", async () => {
  const application = await start();
  const main = await application.page();
  await main.evaluate(() => {
    const told: unknown[] = [];
    Object.assign(window, { told });
    const { on } = shellAPI.ipc;
    on["app.window.willClose"]((_event, reason) => told.push(reason));
    on["app.childWindow.closed"]((_event, name) => told.push(name));
  });
  const readTold = () => main.evaluate(() => Reflect.get(window, "told"));

  await clickClose(application, "main-1");
  await expect.poll(readTold).toEqual(["close"]);

  await openChild(application, "gallery__id__1", "width=700,height=500,closeConfirm=true");
  await clickClose(application, "gallery__id__1");
  await answer(application, "last");
  await clickClose(application, "gallery__id__1");
  await answer(application, "first");
  await expect.poll(readTold).toEqual(["close", "gallery__id__1"]);

  await clickClose(application, "main-1", 2);
  await answer(application, "last");
  expect(await main.evaluate(() => shellAPI.currentWindow.isVisible())).toBe(true);

  await openChild(application, "gallery__id__2", "width=700,height=500,closeConfirm=true");
  await main.evaluate(() => localStorage.setItem("written", "a moment before"));
  await clickClose(application, "main-1", 2);
  await answer(application, "first");
  expect(await application.ended()).toBe(0);

  const next = await start({ after: application });
  const page = await next.page();
  expect(await page.evaluate(() => localStorage.getItem("written"))).toBe("a moment before");
});

test("a crashed page can be reloaded or closed", async () => {
  const application = await start();
  const crash = async () => {
    const page = await application.page();
    const session = await page.context().newCDPSession(page);
    session.send("Page.crash").catch(() => {});
  };
  await openChild(application, "gallery__id__1", "width=700,height=500,closeConfirm=true");
  await crash();
  await answer(application, "first");
  await waitFor(
    "the page",
    () => countLines(application, "AppWindow[main-1]: did finish load") > 1,
  );
  expect(countLines(application, ">> ERROR:")).toBe(1);

  await crash();
  await answer(application, "last");
  expect(await application.ended()).toBe(0);
});

test("a second start offers another window or shows the hidden one, unless it is part of a double click", async () => {
  const application = await start({ args: ["--open-at-login"] });
  const main = await application.page();
  const isShown = (page: Page) => page.evaluate(() => shellAPI.currentWindow.isVisible());
  expect(await isShown(main)).toBe(false);

  const launch = async () => {
    const before = countLines(application, "second-instance.");
    expect(await application.launchAgain()).toBe(0);
    await expect.poll(() => countLines(application, "second-instance.")).toBe(before + 1);
    return Number(application.log().match(/.*second-instance\. ([\d.]+)/s)?.[1]);
  };
  const uptime = await launch();
  const question = "confirm create main window";
  await expect.poll(() => countLines(application, question)).toBe(uptime > 5 ? 1 : 0);
  if (uptime > 5) await answer(application, "last");
  else await new Promise((resolve) => setTimeout(resolve, 5100 - uptime * 1000));

  const before = countLines(application, question);
  await launch();
  await launch();
  expect(countLines(application, question)).toBe(before + 1);
  await answer(application, "last");
  await expect.poll(() => isShown(main)).toBe(true);

  await launch();
  await answer(application, "first");
  const second = await application.page("main-2");
  await hasBridge(second);
  await expect.poll(() => isShown(second)).toBe(true);
});

test("links never replace the page of the window", async () => {
  const application = await start();
  const main = await application.page();
  const address = main.url();
  const attempts: [logged: string, attempt: () => void][] = [
    ["prevented navigation http:", () => location.assign("http://127.0.0.1:8099/")],
    ["prevented navigation file:", () => location.assign("file:///etc/hostname")],
    ["will open window", () => void window.open("http://127.0.0.1:8099/", "a", "width=300")],
    ["will open window", () => void window.open("file:///etc/hostname", "b", "width=300")],
  ];
  for (const [logged, attempt] of attempts) {
    const before = countLines(application, logged);
    await main.evaluate(attempt);
    await expect.poll(() => countLines(application, logged)).toBe(before + 1);
  }
  // Like a file dropped on the window, which the browser tries to open.
  await expect(main.goto("file:///etc/hostname")).rejects.toThrow("ERR_ABORTED");
  expect(main.url()).toBe(address);
  expect(await main.evaluate(() => typeof shellAPI)).toBe("object");
  expect(main.context().pages()).toHaveLength(1);
});
