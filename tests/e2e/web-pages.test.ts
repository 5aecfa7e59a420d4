import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import { startWebSite, type WebSite } from "@host/testing/web-site";
import type { Frame, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { logInAs, openMainWindow } from "./harness/main-window";

declare global {
  /** Names of the commands that embedded pages have run. */
  var ranByPages: string[];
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

let server: DevServer;
let site: WebSite;
let application: Application;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress, hostile: true });
  site = await startWebSite({
    "/greedy": GREEDY,
    "/steps": "<!doctype html><title>Steps</title>",
    "/redirect": { status: 302, headers: { Location: "/fileDownload?id=1" } },
    "/frame": '<!doctype html><title>Frame</title><iframe src="/fileDownload?id=1"></iframe>',
    "/broken": null,
  });
  application = await startApplication();
  page = await openMainWindow(application);
  await logInAs(page, server);
  await page.waitForFunction(() => $commands.has("openWebviewDialog"), null, { polling: 50 });
  await page.evaluate(() => {
    globalThis.ranByPages = [];
    for (const [name, command] of [...$commands]) {
      const func: typeof command.func = (context, ...args) => {
        if ("displayId" in context) ranByPages.push(name);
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
beforeEach(() => page.evaluate(() => void ranByPages.splice(0)));

const dialog = () => page.locator(".webview-dialog");
const heightOfDialog = async () => (await dialog().boundingBox())?.height;
const tool = (name: string) => dialog().getByRole("button", { name });

const findFrame = (within: Page, path: string): Promise<Frame> =>
  waitFor(`the page ${path}`, () => within.frames().find((frame) => frame.url().includes(path)));

async function openInDialog(path: string): Promise<void> {
  await page.evaluate((url) => $executeCommand("openUrlInDialog", url), site.origin + path);
  await dialog().waitFor();
}

async function closeDialog(): Promise<void> {
  await tool("Close").click();
  await dialog().waitFor({ state: "detached" });
}

const choosePicture = async (): Promise<Frame> => {
  await page.locator(".app-nav-user").click();
  await page.getByRole("menuitem", { name: "Change picture" }).click();
  return findFrame(page, "changeavatar");
};

test("the company's page tells something, grows, runs commands and closes; its login holds", async () => {
  const frame = await choosePicture();
  await frame.getByText("Logged in at").waitFor();
  const before = await waitFor("the height that the page needs", async () => {
    const [needed, given] = await Promise.all([
      frame.evaluate(() => document.documentElement.offsetHeight),
      frame.evaluate(() => innerHeight),
    ]);
    return needed === given ? heightOfDialog() : undefined;
  });
  await frame.getByRole("button", { name: "Show an alert" }).click();
  await page.getByRole("alertdialog", { name: "Hello from the company's page" }).waitFor();
  await page.keyboard.press("Enter");
  await frame.getByRole("button", { name: "Grow" }).click();
  await expect.poll(heightOfDialog).toBeGreaterThan(before);
  await frame.getByRole("button", { name: "Show a toast" }).click();
  await expect.poll(() => page.evaluate(() => ranByPages)).toEqual(["showMessager"]);
  await page.locator(".messager").getByRole("button").click();
  await frame.getByRole("button", { name: "Close" }).click();
  await dialog().waitFor({ state: "detached" });

  await (await choosePicture()).getByText("Still logged in").waitFor();
  await closeDialog();
});

test("another site's page may only set the size of its dialog", async () => {
  await openInDialog("/greedy");
  await expect.poll(heightOfDialog).toBe(222 + 44);
  expect(await page.evaluate(() => ranByPages)).toEqual([]);
  await closeDialog();
});

test.each(["/redirect", "/frame"])("%s leads to no file of a chat with its login", async (path) => {
  await page.evaluate((url) => shellAPI.cookiesSet({ url, name: "sid", value: "1" }), site.origin);
  await openInDialog(path);
  await findFrame(page, "chrome-error:");
  expect(site.requests.filter((request) => request.path.includes("fileDownload"))).toEqual([]);
  await closeDialog();
});
