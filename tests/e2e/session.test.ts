import { type DevServer, startDevServer } from "@dev-server/server";
import { bundleForPage, loadIntoPage } from "@tests/e2e/harness/modules";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";

let application: Application;
let page: Page;
let server: DevServer;

beforeAll(async () => {
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank" };
  const script = await bundleForPage("tests/e2e/harness/session-page.ts");
  server = await startDevServer();
  application = await startApplication({ env });
  page = await application.page();
  page.on("console", (message) => console.log(message.type(), message.text()));
  page.on("pageerror", (error) => console.log("ERROR", error));
  await loadIntoPage(page, script);
  await page.evaluate(() => testPage.ready);
});

afterAll(async () => {
  await application?.stop();
  await server?.stop();
});

test("logs in", async () => {
  const info = { server: server.address, account: "mia", authKey: "tavrix", rememberMe: true };
  const outcome = await page.evaluate((i) => testPage.outcomeOf(testPage.login(i)), info);
  expect(outcome).toEqual({ account: "mia" });
});
