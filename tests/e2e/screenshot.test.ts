/** Screenshots: a part of the screen, selected by mouse, gets to the clipboard unchanged. */
import { execFileSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import { decodePng } from "@host/image/png";
import { createCaptureOperations } from "@host/x11/capture";
import { openConnection, type XConnection } from "@host/x11/connection";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";
import { listCovers, waitForCovers } from "./harness/covers";
import { bundleForPage, loadIntoPage } from "./harness/modules";

const LEFT = { x: 0, y: 0, width: 900, height: 1000 };
const RIGHT = { x: 900, y: 0, width: 700, height: 1000 };

/** Fills the desktop with stripes of different colours, so that each part is unique. */
async function paintDesktop({ client, root }: XConnection): Promise<void> {
  for (let index = 0; index < 200; index++) {
    const id = client.AllocID();
    const backgroundPixel = (index * 2_654_435) & 0xffffff;
    const options = { backgroundPixel, overrideRedirect: 1 };
    client.CreateWindow(id, root, index * 8, index * 5, 8, 1000, 0, 0, 0, 0, options);
    client.MapWindow(id);
  }
}

/** Sets up two displays side by side. */
function plugInDisplays(run: (program: string, ...args: string[]) => unknown): void {
  for (const [name, { x, y, width, height }, output] of [
    ["*left", LEFT, "screen"],
    ["right", RIGHT, "none"],
  ] as const) {
    run("xrandr", "--setmonitor", name, `${width}/200x${height}/200+${x}+${y}`, output);
  }
}

const runOn =
  (display: string) =>
  (program: string, ...args: string[]) =>
    execFileSync(program, args, { env: { ...process.env, DISPLAY: display } });

describe.each([1, 1.5])("at scale %f", (scale) => {
  let application: Application;
  let page: Page;
  let desktop: XConnection;
  let run: ReturnType<typeof runOn>;

  const countCovers = async () => (await listCovers(desktop, LEFT.height)).length;

  /** Begins a screenshot and waits for the overlays on both displays. */
  async function begin(hideWindow = false): Promise<{ result: Promise<unknown> }> {
    // Those of the last screenshot disappear shortly after its result.
    await expect.poll(countCovers).toBe(0);
    const result = page.evaluate(
      (hide) => desktopPage.screenshot.captureAndCutScreenImage(hide),
      hideWindow,
    );
    await waitForCovers(desktop, 2, LEFT.height);
    return { result };
  }

  /** The widths of the overlays with a selection, as their pages see them. */
  async function listSelected(): Promise<number[]> {
    const pages = page.context().pages();
    const overlays = pages.filter((one) => one.url().includes("/screenshot/"));
    const widths = overlays.map((one) =>
      one.evaluate(() => (document.body.matches(".has-select") ? [innerWidth] : [])),
    );
    return (await Promise.all(widths)).flat();
  }

  const drag = (from: [number, number], to: [number, number]) =>
    run(
      "xdotool",
      ...["mousemove", ...from.map(String), "mousedown", "1", "sleep", "0.05"],
      ...["mousemove", ...to.map((at) => String(at - 9)), "sleep", "0.05"],
      ...["mousemove", ...to.map(String), "sleep", "0.05", "mouseup", "1"],
    );

  beforeAll(async () => {
    const script = await bundleForPage(
      fileURLToPath(new URL("./harness/desktop-page.ts", import.meta.url)),
    );
    application = await startApplication({
      env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
      prepareDisplay: async (name) => {
        run = runOn(name);
        plugInDisplays(run);
        desktop = await openConnection(name);
        const { client, root } = desktop;
        const [resources, text] = await Promise.all(
          ["RESOURCE_MANAGER", "STRING"].map(desktop.atom),
        );
        client.ChangeProperty(0, root, resources, text, 8, `Xft.dpi:\t${96 * scale}\n`);
        await paintDesktop(desktop);
      },
    });
    page = await application.page();
    await loadIntoPage(page, script);
    await page.waitForFunction(() => "desktopPage" in window, null, { polling: 50 });
  });
  afterAll(async () => {
    desktop?.client.terminate();
    await application?.stop();
  });

  test.each([
    ["left", { x: 150, y: 300, width: 240, height: 90 }],
    ["right", { x: 1050, y: 450, width: 300, height: 120 }],
  ])(
    "the selected region of the %s display is copied to the clipboard without changes",
    async (_, region) => {
      const { x, y, width, height } = region;
      const expected = await createCaptureOperations(desktop).captureArea(region, region);
      // The overlay under the pointer gets the keyboard.
      run("xdotool", "mousemove", String(x), String(y));
      const { result } = await begin();
      drag([x, y], [x + width, y + height]);
      // The overlay can still be a pixel too wide when the selection begins.
      const display = x < RIGHT.x ? LEFT : RIGHT;
      await expect.poll(listSelected).toEqual([Math.ceil(display.width / scale)]);
      run("xdotool", "key", "Return");
      expect(await result).toMatchObject({ width, height, type: "image/png" });
      const copied = await page.evaluate(() => [...desktopPage.clipboard.readImage().toPNG()]);
      const pixels = (file: Uint8Array) => Buffer.from(decodePng(Buffer.from(file))?.pixels ?? []);
      expect(pixels(Uint8Array.from(copied)).equals(pixels(expected))).toBe(true);
      await expect.poll(countCovers).toBe(0);
    },
  );

  test("a selection of the whole display can be confirmed with the pointer", async () => {
    const { result } = await begin();
    const right = LEFT.x + LEFT.width;
    drag([LEFT.x, LEFT.y], [right - 1, LEFT.y + LEFT.height - 1]);
    const button = [right - 18 * scale, LEFT.y + 18 * scale].map((at) => String(Math.round(at)));
    let image: unknown;
    void result.then((value) => {
      image = value;
    });
    // On a busy machine, the browser can ignore the first click.
    const confirm = () => {
      if (!image) run("xdotool", "mousemove", ...button, "sleep", "0.05", "click", "1");
      return image;
    };
    await expect.poll(confirm, { interval: 200 }).toMatchObject({ type: "image/png" });
  });

  test("Escape, an empty selection, a second request and a disconnected display end the screenshot cleanly", async () => {
    const mark = () => page.evaluate(() => shellAPI.clipboardReadImageMark());
    const before = await mark();
    const isVisible = () => page.evaluate(() => shellAPI.currentWindow.isVisible());
    const first = await begin(true);
    expect(await isVisible()).toBe(false);
    expect(await page.evaluate(() => tavoAPI.takeScreenshot())).toBeNull();
    expect(await countCovers()).toBe(2);
    run("xdotool", "key", "Escape");
    expect(await first.result).toBeNull();
    await expect.poll(countCovers).toBe(0);
    expect(await isVisible()).toBe(true);

    const second = await begin();
    run("xdotool", "mousemove", "200", "200", "click", "1", "key", "Return");
    expect(await second.result).toBeNull();

    const third = await begin();
    run("xrandr", "--delmonitor", "right");
    expect(await third.result).toBeNull();
    await expect.poll(countCovers).toBe(0);
    expect(await mark()).toBe(before);
  });
});
