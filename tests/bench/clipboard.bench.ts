/*
 * Compares page starts with a tiny and a 4K picture on the clipboard, in the real application. One
 * application and one page serve the whole run: copyPicture fills the clipboard from within the
 * page, and timeStart reloads the page and reads how long it took. The two sizes alternate, so
 * that a slow phase of the machine touches both, and the medians of 30 starts each are compared.
 */
import { medianOf, report } from "@tests/bench/ratio";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";

let application: Application;
let page: Page;

const isReady = () => page.waitForFunction(() => "$platform" in window, null, { polling: 5 });

beforeAll(async () => {
  application = await startApplication();
  page = await application.page();
  await isReady();
});
afterAll(() => application?.stop());

/** Copies a picture that compresses as badly as a photo. */
const copyPicture = (width: number, height: number): Promise<void> =>
  page.evaluate(
    async ([width, height]) => {
      const canvas = new OffscreenCanvas(width, height);
      const pixels = new ImageData(width, height);
      // Random values are limited to 65,536 bytes a call, so they are filled in row by row: 3840
      // pixels take 15,360 bytes. The rows between keep their zeros.
      for (let row = 0; row < height; row += 4)
        crypto.getRandomValues(pixels.data.subarray(row * width * 4, (row + 1) * width * 4));
      canvas.getContext("2d")?.putImageData(pixels, 0, 0);
      const file = URL.createObjectURL(await canvas.convertToBlob());
      await $platform.modules.clipboard.writeImageFromUrl(file, "base64");
    },
    [width, height] as const,
  );

async function timeStart(): Promise<number> {
  await page.evaluate(() => {
    // Without this, the check for readiness could succeed on the old page before the reload has
    // begun.
    Reflect.deleteProperty(window, "$platform");
    void shellAPI.currentWindow.reload();
  });
  await isReady();
  // This clock starts anew with each page load, so its value is the time since the reload began.
  return page.evaluate(() => performance.now());
}

/** Single starts differ by a fifth, so many are needed. */
const ROUNDS = 5;
const STARTS = 6;

test("a 4K picture in the clipboard doesn't slow down the start of a page", async () => {
  const small: number[] = [];
  const large: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await copyPicture(8, 8);
    for (let start = 0; start < STARTS; start++) small.push(await timeStart());
    await copyPicture(3840, 2160);
    for (let start = 0; start < STARTS; start++) large.push(await timeStart());
  }
  const ratio = medianOf(large) / medianOf(small);
  report("start with a 4K picture on the clipboard beside a tiny one", ratio, 1.15);
});
