/** What pages do with the desktop: windows, clipboard, dialogs, sounds, shortcuts. */
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

let script: string;
let application: Application;
let page: Page;

const loadModules = async (): Promise<void> => {
  await loadIntoPage(page, script);
  await page.waitForFunction(() => "desktopPage" in window, null, { polling: 50 });
};

beforeAll(async () => {
  script = await bundleForPage(
    fileURLToPath(new URL("./harness/desktop-page.ts", import.meta.url)),
  );
  application = await startApplication({ env: { BROWSER_URL_PARAMS: "ENTRY=blank" } });
  page = await application.page();
  await loadModules();
});
afterAll(() => application?.stop());

/** Opens a mind map's window with an object that can be told from others. */
const openMindMap = (file: string, content: string): Promise<boolean> =>
  page.evaluate(
    ([file, content]) => {
      const { exposeInWindow, generateWindowFeatures, generateWindowUrl, openWindow } = desktopPage;
      const name = `mindmap__id__${file}`;
      const before = window.$getChildWindow?.(name);
      const features = generateWindowFeatures({ title: `${file}, open`, width: 700, height: 520 });
      const child = openWindow(generateWindowUrl("mindmap", name), name, features);
      exposeInWindow(window, `mindmapAPI_${file}`, { content, live: { count: 0 } });
      return child === before;
    },
    [file, content] as const,
  );

const readObject = (child: Page): Promise<string> =>
  child.evaluate(() => Reflect.get(Reflect.get(window, "mindmapAPI"), "content"));

const listChildren = (): Promise<unknown[]> =>
  page.evaluate(() => [
    window.$getAllChildWindow?.().length,
    Object.keys(window).filter((key) => key.startsWith("mindmapAPI")),
  ]);

test("a window for any file name reads its object, closes and is forgotten", async () => {
  const file = "a&b#c,d%20.mm";
  expect(await openMindMap(file, "first")).toBe(false);
  const child = await application.page(`mindmap__id__${file}`);
  await child.waitForFunction(() => "mindmapAPI" in window, null, { polling: 50 });
  expect(await readObject(child)).toBe("first");
  expect(await openMindMap(file, "second")).toBe(true);
  expect(await readObject(child)).toBe("second");
  expect(await child.evaluate(() => shellAPI.currentWindow.getSize())).toEqual([700, 520]);

  await child.evaluate(() => void shellAPI.currentWindow.close());
  await expect.poll(listChildren).toEqual([0, []]);
});

test("a requested logout closes the children, a dropped line and a child's own wish don't", async () => {
  await openMindMap("a.mm", "");
  const child = await application.page("mindmap__id__a.mm");
  await loadIntoPage(child, script);
  await child.evaluate(() => {
    const { generateWindowUrl, openWindow } = desktopPage;
    openWindow(generateWindowUrl("gallery", "gallery__id__1"), "gallery__id__1", "width=600");
  });
  const gallery = await application.page("gallery__id__1");
  expect(await gallery.evaluate(() => "$getChildWindow" in window.opener)).toBe(true);
  expect((await listChildren())[0]).toBe(2);

  const logOut = (unexpected: boolean) =>
    page.evaluate(
      (isLost) =>
        Reflect.apply(desktopPage.events.emit, desktopPage.events, [
          "server.user.logout",
          null,
          1000,
          "",
          isLost,
        ]),
      unexpected,
    );
  await logOut(true);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect((await listChildren())[0]).toBe(2);
  await logOut(false);
  await waitFor("the children to close", () => child.isClosed() && gallery.isClosed());
  expect((await listChildren())[0]).toBe(0);
});

test("children go with the page that they work on", async () => {
  await openMindMap("b.mm", "");
  const child = await application.page("mindmap__id__b.mm");
  await page.reload();
  await waitFor("the child to close", () => child.isClosed());
  await loadModules();
});
