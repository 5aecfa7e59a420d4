/*
 * Measures the time from asking for a screenshot until overlays cover two displays, against
 * capturing and showing the same displays in a plain window. Both run in one started application,
 * and what is visible is read from the X server rather than from the page. The page has to be
 * prepared first, since the baseline recognizes its window by a coloured band in it.
 */
import { execFileSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import { openConnection } from "@host/x11/connection";
import { report } from "@tests/bench/ratio";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { waitForCovers } from "@tests/e2e/harness/covers";
import { bundleForPage, loadIntoPage } from "@tests/e2e/harness/modules";
import { afterAll, beforeAll, test } from "vitest";

const ROUNDS = 25;

let application: Application;

const run = (display: string, program: string, ...args: string[]) =>
  execFileSync(program, args, { env: { ...process.env, DISPLAY: display } });

beforeAll(async () => {
  application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    prepareDisplay: async (name) => {
      // Splits the screen into two monitors side by side, each 800 by 1000 pixels, with the second
      // starting at x = 800.
      run(name, "xrandr", "--setmonitor", "*left", "800/200x1000/200+0+0", "screen");
      run(name, "xrandr", "--setmonitor", "right", "800/200x1000/200+800+0", "none");
    },
  });
});
afterAll(() => application?.stop());

test("from the shortcut to the overlays on both displays", async () => {
  const page = await application.page();
  const path = fileURLToPath(new URL("../e2e/harness/desktop-page.ts", import.meta.url));
  await loadIntoPage(page, await bundleForPage(path));
  await page.waitForFunction(() => "desktopPage" in window, null, { polling: 50 });
  const desktop = await openConnection(application.display);

  await page.evaluate(() => {
    const [pictures, mark] = [document.createElement("div"), document.createElement("div")];
    pictures.id = "pictures";
    pictures.style.display = "flex";
    // The band spans the full width, from 40% to 60% of the height. Being fixed, it stays above
    // the pictures, so it can be found whatever they show.
    mark.style.cssText = "position: fixed; inset: 40% 0; background: #ff8000";
    document.body.replaceChildren(pictures, mark);
  });
  const isWindowSeen = async () => {
    const place = [desktop.root, 800, 500, 1, 1, 0xffffffff];
    const { data } = await desktop.ask<{ data: Buffer }>("GetImage", 2, ...place);
    // Reads one pixel at (800, 500) and drops its highest byte, which leaves the colour to compare
    // with the band's.
    return (data.readUInt32LE(0) & 0xffffff) === 0xff8000;
  };

  /**
   * Baseline: captures both displays and draws them in a hidden window. The overlays draw them,
   * too, so drawing must be part of both.
   */
  const showBare = async () => {
    await page.evaluate(() => shellAPI.currentWindow.hide());
    // The window has to be gone before the clock starts. Otherwise the band's old pixel would
    // count as the window having appeared again.
    while (await isWindowSeen());
    const start = performance.now();
    await page.evaluate(async () => {
      const thumbnailSize = { width: 800, height: 1000 };
      const sources = await shellAPI.desktopCapturerGetSources({
        types: ["screen"],
        thumbnailSize,
      });
      const images = sources.map(({ thumbnail }) => {
        const file = new Blob([new Uint8Array(thumbnail.toPNG())], { type: "image/png" });
        return Object.assign(new Image(), { decoding: "sync", src: URL.createObjectURL(file) });
      });
      await Promise.all(images.map((image) => image.decode()));
      document.getElementById("pictures")?.replaceChildren(...images);
      await shellAPI.currentWindow.show();
    });
    while (!(await isWindowSeen()));
    return performance.now() - start;
  };
  const cover = async () => {
    const start = performance.now();
    const result = page.evaluate(() => desktopPage.screenshot.captureAndCutScreenImage());
    // The capture is not awaited here, so the overlays can be watched while it is still running.
    // Its promise is awaited after Escape, which closes the round before the next one begins.
    const time = (await waitForCovers(desktop, 2, 1000)) - start;
    run(application.display, "xdotool", "key", "Escape");
    await result;
    return time;
  };
  // This first run is not recorded, so its one-time costs stay out of the times.
  await cover();
  const times: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    times[0].push(await showBare());
    times[1].push(await cover());
  }
  desktop.client.terminate();
  const [bare = 0, own = 0] = times.map((list) => list.sort((a, b) => a - b)[ROUNDS >> 1]);
  report("covering two displays beside their pictures in a window", own / bare, 1.4);
});
