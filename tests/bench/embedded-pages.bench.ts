/*
 * Times how long a webview inside an application window needs to load a page, beside a tab of a
 * separately launched browser that loads the same page. A local site serves the page to both, and
 * compare runs the two functions for the given rounds. The site and the application have to be
 * started first, as their address and display are passed on.
 */
import { findBrowser } from "@host/engine/program";
import { prepareApplication } from "@host/testing/application";
import { startWebSite } from "@host/testing/web-site";
import { chromium } from "playwright";
import { test } from "vitest";
import { compare } from "./ratio";

const paragraphs = "<p>A page of the company.</p>".repeat(2000);

test("an embedded page is ready quickly", async () => {
  const site = await startWebSite({ "/": `<!doctype html><title>Page</title>${paragraphs}` });
  const application = await prepareApplication();
  const app = await application.start();
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    headless: false,
    env: { ...process.env, DISPLAY: application.display },
  });
  try {
    const context = await browser.newContext();
    // The browser ends with its last page.
    await context.newPage();
    const openPage = async () => {
      const page = await context.newPage();
      await page.goto(site.origin);
      await page.close();
    };
    // Opens a window with the application's page, whose document will hold the webviews.
    await app.run(
      async ({ BrowserWindow }, url) => new BrowserWindow().loadURL(url),
      application.pageUrl(),
    );
    const embedPage = () =>
      app.run(
        ({ BrowserWindow }, src) =>
          BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(`
            new Promise((resolve) => {
              const view = document.createElement("webview");
              view.src = "${src}";
              view.addEventListener("did-finish-load", () => resolve(view.remove()));
              document.body.append(view);
            })`),
        site.origin,
      );
    await compare({
      name: "an embedded page beside the same one in a window of the browser alone",
      baseline: openPage,
      subject: embedPage,
      atMost: 1.5,
      rounds: 15,
    });
  } finally {
    await browser.close();
    await application.stop();
    site.stop();
  }
});
