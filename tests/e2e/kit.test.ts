/** The kit page in the application's smallest window, without a network. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";

let application: Application;
let page: Page;

beforeAll(async () => {
  application = await startApplication({ env: { BROWSER_URL_PARAMS: "ENTRY=kit" } });
  page = await application.page();
  await page.waitForSelector("[data-sample]");
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send("Browser.getWindowForTarget");
  await session.send("Browser.setWindowBounds", { windowId, bounds: { width: 748, height: 510 } });
});
afterAll(() => application?.stop());

async function show(address: string): Promise<void> {
  await page.evaluate((hash) => {
    location.hash = hash;
  }, address);
  await page.waitForFunction(() => document.querySelector(".img-cropper:not(.empty)"));
}

/** Finds texts that are cut off without an ellipsis or a scroll bar. */
function findCutTexts(): readonly string[] {
  const isCut = (text: Node): boolean => {
    const range = document.createRange();
    range.selectNodeContents(text);
    const { left, right } = range.getBoundingClientRect();
    for (let box = text.parentElement; box; box = box.parentElement) {
      const { overflowX, textOverflow } = getComputedStyle(box);
      const edges = box.getBoundingClientRect();
      const isBeyond = right > edges.right + 1 || left < edges.left - 1;
      if (isBeyond && overflowX !== "visible")
        return textOverflow !== "ellipsis" && overflowX !== "auto";
      if (isBeyond && box.matches(".btn, [role=tab], .display")) return true;
    }
    return right > innerWidth;
  };
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const cut: string[] = [];
  while (texts.nextNode()) {
    const { currentNode: text } = texts;
    const isSeen = text.parentElement?.checkVisibility({ checkVisibilityCSS: true });
    if (isSeen && text.textContent?.trim() && isCut(text)) cut.push(text.textContent);
  }
  return cut;
}

test.each(["zh-cn", "zh-tw", "en", "ja", "vi"])(
  "nothing is cut without an ellipsis: %s",
  async (lang) => {
    await show(`#/?lang=${lang}&long&still`);
    await page.waitForFunction((name) => document.documentElement.lang === name, lang);
    expect(await page.evaluate(findCutTexts)).toEqual([]);
    for (const opener of ["text=Question", "#startTime"]) {
      await page.click(opener);
      await page.waitForSelector(".display.in");
      expect(await page.evaluate(findCutTexts)).toEqual([]);
      await page.keyboard.press("Escape");
      await page.waitForSelector(".display", { state: "detached" });
    }
  },
);

test("pictures, fonts and code colours are included in the application", async () => {
  await show("#/");
  await page.waitForSelector("[data-lang=python] span[style]");
  const found = await page.evaluate(async () => {
    await document.fonts.ready;
    const hosts = performance.getEntriesByType("resource").map(({ name }) => new URL(name));
    return {
      strangers: hosts
        .filter(
          ({ protocol, hostname }) => /^http/.test(protocol) && !/^127\.|localhost$/.test(hostname),
        )
        .map(String),
      brokenPictures: [...document.images]
        .filter(({ naturalWidth }) => naturalWidth === 0)
        .map(({ src }) => src),
      hasIcons: document.fonts.check("16px 'Material Design Icons'"),
    };
  });
  expect(found).toEqual({ strangers: [], brokenPictures: [], hasIcons: true });
});

test("the focus moves from a button into its dialog and menu, and back again", async () => {
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await page.focus('[data-sample="layers/dialogs"] .btn');
  const opener = await focused();
  await page.keyboard.press("Enter");
  await page.waitForSelector("#kit-dialog.in");
  while ((await focused()) !== "Menu") await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await page.waitForSelector(".contextmenu.in");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.waitForSelector(".contextmenu", { state: "detached" });
  expect(await focused()).toBe("Menu");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#kit-dialog", { state: "detached" });
  expect(await focused()).toBe(opener);
});
