import { HOSTILE } from "@dev-server/company/conversations/hostile";
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { makeCertificate } from "@dev-server/testing/tls";
import { decodePng } from "@host/image/png";
import { type SiteAnswer, startWebSite, type WebSite } from "@host/testing/web-site";
import type { Frame, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { closeWindow, findWindow, listWindows, previewFile } from "./harness/child-windows";
import { expectFocus } from "./harness/focus";
import { logInAs, openChat, openMainWindow } from "./harness/main-window";

declare global {
  /** Names of the commands that were run. */
  var ran: string[];
}

/** Asks for everything, last for a height that shows when the client is done with the rest. */
const GREEDY = `<!doctype html><title>Greedy</title><script>
  addEventListener("tavo-ready", () => {
    callKRTCommand("sendContentToServerBySendbox", ["attacked"]);
    callKRTCommand("showMessager", ["attacked"]);
    setKRTViewStyle({ position: "fixed", inset: 0 });
    adjustKRTViewHeight(222);
  });
</script>`;

/** Fills the window after a click. */
const FULL = `<!doctype html><title>Full</title><p>Film</p><script>
  onclick = () => document.documentElement.requestFullscreen();
</script>`;

/** Loads only later on. */
const LATER = "/later?sid=123";

let server: DevServer;
let pages: Record<string, string | SiteAnswer | null>;
let site: WebSite;
let application: Application;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({
    host: ownAddress,
    hostile: true,
    certificate: await makeCertificate(ownAddress),
  });
  pages = {
    "/greedy": GREEDY,
    "/full": FULL,
    "/redirect": { status: 302, headers: { Location: "/fileDownload?id=1" } },
    "/inner": "<!doctype html><script>open('krt:showMessager/attacked', '_blank')</script>",
    "/frame": '<!doctype html><title>Frame</title><iframe src="/fileDownload?id=1"></iframe>',
    [LATER]: null,
  };
  site = await startWebSite(pages);
  application = await startApplication();
  page = await openMainWindow(application);
  await logInAs(page, server);
  await page.waitForFunction(() => $commands.has("openWebviewDialog"), null, { polling: 50 });
  await page.evaluate(() => {
    globalThis.ran = [];
    for (const [name, command] of [...$commands]) {
      const func: typeof command.func = (context, ...args) => {
        ran.push(name);
        return command.func(context, ...args);
      };
      $commands.set(name, { ...command, func });
    }
  });
});
afterAll(async () => {
  await application?.stop();
  await server?.stop();
  site?.stop();
});
beforeEach(() => page.evaluate(() => void ran.splice(0)));

const dialog = () => page.locator(".webview-dialog");
const heightOfDialog = async () => (await dialog().boundingBox())?.height;
const tool = (name: string) => dialog().getByRole("button", { name });

const findFrame = (within: Page, path: string): Promise<Frame> =>
  waitFor(`the page ${path}`, () => within.frames().find((frame) => frame.url().includes(path)));

/** A click in the page would miss while its dialog still moves. */
const waitUntilStill = (window = page): Promise<void> =>
  window.locator(".webview-dialog.in").evaluate(async (element) => {
    await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
    // The browser learns the new place with the next frames.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  });

async function openInDialog(path: string, origin = site.origin): Promise<void> {
  await page.evaluate((url) => $executeCommand("openUrlInDialog", url), origin + path);
  await waitUntilStill();
}

async function closeDialog(): Promise<void> {
  await tool("Close").click();
  await dialog().waitFor({ state: "detached" });
}

/** The dialog grows or shrinks to the height of its page. */
const findNeededHeight = (frame: Frame): Promise<number> =>
  waitFor("the height that the page needs", async () => {
    const [needed, given] = await Promise.all([
      frame.evaluate(() => document.documentElement.offsetHeight),
      frame.evaluate(() => innerHeight),
    ]);
    return needed === given ? heightOfDialog() : undefined;
  });

const choosePicture = async (window = page): Promise<Frame> => {
  await window.locator(".app-nav-user").click();
  await window.getByRole("menuitem", { name: "Change picture" }).click();
  await waitUntilStill(window);
  return findFrame(window, "changeavatar");
};

test("the company's page can show messages, resize, run commands and close its dialog; its login is kept", async () => {
  const frame = await choosePicture();
  await frame.getByText("Logged in at").waitFor();
  const before = await findNeededHeight(frame);
  await frame.getByRole("button", { name: "Show an alert" }).click();
  const alert = page.getByRole("alertdialog", { name: "Hello from the company's page" });
  await expectFocus(alert.getByRole("button"));
  await page.keyboard.press("Enter");
  await frame.getByRole("button", { name: "Grow" }).click();
  await expect.poll(heightOfDialog).toBeGreaterThan(before);
  await frame.getByRole("button", { name: "Show a toast" }).click();
  await expect.poll(() => page.evaluate(() => ran)).toContain("showMessager");
  await page.locator(".messager", { hasText: "Hello" }).getByRole("button").click();
  await frame.getByRole("button", { name: "Close" }).click();
  await dialog().waitFor({ state: "detached" });

  await (await choosePicture()).getByText("Still logged in").waitFor();
  await closeDialog();
});

test("the company's page can't run commands while it holds a page of another website", async () => {
  const frame = await choosePicture();
  await frame.getByText("Still logged in").waitFor();
  const before = await findNeededHeight(frame);
  await frame.evaluate((src) => {
    document.body.append(Object.assign(document.createElement("iframe"), { src }));
  }, `${site.origin}/inner`);
  await (await findFrame(page, "/inner")).waitForLoadState();
  await frame.getByRole("button", { name: "Grow" }).click();
  await expect.poll(heightOfDialog).toBeGreaterThan(before);
  expect(await page.evaluate(() => ran)).not.toContain("showMessager");

  await frame.evaluate(() => document.querySelector("iframe")?.remove());
  await frame.getByRole("button", { name: "Show a toast" }).click();
  await expect.poll(() => page.evaluate(() => ran)).toContain("showMessager");
  await page.locator(".messager", { hasText: "Hello" }).getByRole("button").click();
  await closeDialog();
});

test("a page of another website can only resize its dialog", async () => {
  await openInDialog("/greedy");
  await expect.poll(heightOfDialog).toBe(222 + 44);
  const commands = await page.evaluate(() => ran);
  expect(commands).not.toContain("showMessager");
  expect(commands).not.toContain("sendContentToServerBySendbox");
  await closeDialog();
});

test("a page that fills the window can't hide whose it is", async () => {
  await openInDialog("/full");
  const frame = await findFrame(page, "/full");
  await frame.getByText("Film").click();
  const bar = page.locator(".webview-full-screen", { hasText: new URL(site.origin).host });
  await bar.waitFor();
  // Has no background of its own, and lies on white as in a browser.
  const picture = decodePng(await page.screenshot());
  expect(picture?.pixels.at(-1)).toBe(0xffffffff);
  await page.evaluate(() => document.exitFullscreen());
  await bar.waitFor({ state: "hidden" });
  await closeDialog();
});

test.each(["/redirect", "/frame"])(
  "%s can't load a file from a chat with the user's login",
  async (path) => {
    await page.evaluate(
      (url) => shellAPI.cookiesSet({ url, name: "sid", value: "1" }),
      site.origin,
    );
    await openInDialog(path);
    await findFrame(page, "chrome-error:");
    expect(site.requests.filter((request) => request.path.includes("fileDownload"))).toEqual([]);
    await closeDialog();
  },
);

test.each([
  ["an untrusted certificate", () => server.secureAddress, "CERT_AUTHORITY_INVALID"],
  ["an unknown host name", () => "http://nowhere.invalid/", "NAME_NOT_RESOLVED"],
])("%s is shown as the reason why a page can't be loaded", async (_, getAddress, name) => {
  await openInDialog("", getAddress());
  await dialog().getByRole("alert").getByText(name).waitFor();
  await closeDialog();
});

test("a page that can't be loaded shows the reason, and loads when it is available", async () => {
  await openInDialog(LATER);
  const failure = dialog().getByRole("alert");
  await expect.poll(() => failure.innerText()).toContain("ERROR -324: EMPTY_RESPONSE");
  expect(await dialog().innerText()).not.toContain("123");
  pages[LATER] = "<!doctype html><title>Here</title>";
  await tool("Reload").click();
  await dialog().getByText("Here").waitFor();
  expect(await failure.count()).toBe(0);
  await closeDialog();
});

/** Lets somebody send a file again that is known by its name, so that it is in view. */
function sendAgain(account: string, gid: string, fileName: string): void {
  const message = server.actions.messages(gid).find(({ content }) => content.includes(fileName));
  if (!message) throw new Error(`Nobody has sent ${fileName}.`);
  server.actions.write(account, gid, message.content, { contentType: "file" });
}

test("an HTML file from a chat has no login and can't run commands", async () => {
  const gid = server.actions.chatNamed(HOSTILE[0]?.name ?? "");
  sendAgain("noname", gid, "cookies.html");
  await openChat(page, gid);
  await previewFile(page, "cookies.html");
  const child = await findWindow(application, page);
  const file = await findFrame(child, "cookies.html");
  await file.waitForFunction(() => "tavoReady" in globalThis);
  await file.evaluate("adjustKRTViewHeight(222)");
  await child.locator(".webview-holder[style*='222px']").waitFor();
  // The page has asked for this itself, and would be let in with the cookie of the web application.
  await file.evaluate(async () => {
    const request = { method: "POST", credentials: "include", mode: "no-cors" } as const;
    await fetch("/backend/portrait?look=6", request);
  });
  expect(await page.locator(".app-nav-user img").getAttribute("src")).not.toContain("-6.png");

  // The same file by a link in a message.
  await page.evaluate((url) => {
    $commands.get("openUrlInDialog")?.func({ fromContent: true }, url);
  }, file.url());
  const linked = await findFrame(page, "cookies.html");
  await linked.waitForFunction(() => "tavoReady" in globalThis);
  await linked.evaluate("adjustKRTViewHeight(222)");
  await expect.poll(heightOfDialog).toBe(222 + 44);
  // Not the server's, so it can't read the server's cookies.
  for (const frame of [file, linked]) expect(await frame.evaluate(() => origin)).toBe("null");
  expect(await page.evaluate(() => ran)).not.toContain("sendContentToServerBySendbox");
  await closeDialog();
  await closeWindow(child, page);
});

test("each account has its own login in the company's pages, also at the same time", async () => {
  const frame = await choosePicture();
  await frame.getByText("logged in").waitFor();
  await application.launchAgain();
  await application.answer("OK");
  const name = await waitFor(
    "the second window",
    () => /create main window "(main-(?!1")\d+)"/.exec(application.log())?.[1],
  );
  const second = await application.page(name);
  await second.waitForFunction(() => "$server" in globalThis, null, { polling: 50 });
  await logInAs(second, server, "tom");
  await (await choosePicture(second)).getByText("Logged in at").waitFor();

  const showsPicture = async (window: Page) =>
    (await window.locator(".app-nav-user img").getAttribute("src"))?.includes("-5.png");
  await frame.locator("[data-look='5']").click();
  await expect.poll(() => showsPicture(page)).toBe(true);
  expect(await showsPicture(second)).toBe(false);

  await second.evaluate(() => $server.logout());
  await logInAs(second, server, "admin");
  await second.locator(".webview-dialog").waitFor({ state: "detached" });
  await (await choosePicture(second)).getByText("Logged in at").waitFor();
});

test("a PDF file has one window, which closes at the logout", async () => {
  await openChat(page, server.actions.chatNamed("文件样本"));
  await previewFile(page, "travel-guide.pdf");
  const child = await findWindow(application, page);
  await expect.poll(() => child.title()).toBe("Preview - travel-guide.pdf");
  await findFrame(child, "chrome-extension:");
  await previewFile(page, "travel-guide.pdf");
  await child.getByRole("button", { name: "Reload" }).click();
  expect(await listWindows(page)).toHaveLength(1);
  const closed = child.waitForEvent("close");
  await page.evaluate(() => void $server.logout());
  await closed;
});
