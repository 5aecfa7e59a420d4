import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { logInAs, openMainWindow, tabTo } from "./harness/main-window";

let server: DevServer;
let application: Application;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  application = await startApplication();
  page = await openMainWindow(application);
  await logInAs(page, server);
});
afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

const expectColour = (colour: string) => {
  const read = () => getComputedStyle(document.body).getPropertyValue("--surface-spine");
  return waitFor(colour, async () => (await page.evaluate(read)) === colour);
};

/** Chooses a theme by keyboard. */
async function choose(name: string): Promise<void> {
  await page.evaluate(() => {
    location.hash = "#/exts/app/themes";
  });
  const card = page.getByRole("button", { name, exact: true });
  await card.waitFor();
  await tabTo(page, ".app-themes-card");
  while (!(await card.evaluate((element) => element === document.activeElement))) {
    await page.keyboard.press("Tab");
  }
  await page.keyboard.press("Enter");
}

async function restart(): Promise<void> {
  application.process.kill("SIGTERM");
  await application.ended();
  application = await startApplication({ after: application });
  page = await openMainWindow(application);
}

test("the default theme follows the desktop's colors while the client is running", async () => {
  await page.emulateMedia({ colorScheme: "dark" });
  await expectColour("#0c2a34");
  await page.emulateMedia({ colorScheme: "light" });
  await expectColour("#1a363f");
});

test("a selected theme changes the window, also after a restart", async () => {
  const [light, dark, paper] = ["#1a363f", "#0c2a34", "#3b2a38"];
  await expectColour(light);
  await choose("Dark");
  await expectColour(dark);
  await restart();
  await expectColour(dark);

  // The company's theme is there again after the login.
  await logInAs(page, server);
  await choose("Paper");
  await expectColour(paper);
  await restart();
  await expectColour(light);
  await logInAs(page, server);
  await expectColour(paper);
  await page.evaluate(() => $themes?.setCurrentTheme());
  await expectColour(light);
});

test("a notification contains the page of its item, which grows below the messages and passes the wheel on", async () => {
  await page.getByText("Reviews: Jonas").click();
  const title = page.getByText("Jonas Weber needs to know more");
  await title.scrollIntoViewIfNeeded();
  await page.locator(".app-message-project-item button").last().click();
  const item = await waitFor("the page", () =>
    page.frames().find((frame) => frame.url().includes("visitor=mia")),
  );
  const holder = page.locator(".app-message-project-page .webview-holder");
  const heightOf = async () => (await holder.boundingBox())?.height ?? 0;
  await waitFor("its height", async () => (await heightOf()) > 100);
  const [before, height] = [await title.boundingBox(), await heightOf()];
  await item.getByRole("button", { name: "History" }).click();
  await waitFor("more of it", async () => (await heightOf()) > height);
  expect(await title.boundingBox()).toEqual(before);

  await holder.hover();
  await page.mouse.wheel(0, -50);
  await expect.poll(async () => (await title.boundingBox())?.y).toBe((before?.y ?? 0) + 50);
});
