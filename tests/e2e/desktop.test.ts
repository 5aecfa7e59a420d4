/** Desktop services of pages: windows, clipboard, dialogs, sounds, shortcuts. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "@host/engine/program";
import { chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";
import { replaceSaveDialog, type SaveDialog } from "./harness/save-dialog";

let script: string;
let application: Application;
let page: Page;
let saveDialog: SaveDialog;

const loadModules = async (): Promise<void> => {
  await loadIntoPage(page, script);
  await page.waitForFunction(() => "desktopPage" in window, null, { polling: 50 });
};

beforeAll(async () => {
  script = await bundleForPage(
    fileURLToPath(new URL("./harness/desktop-page.ts", import.meta.url)),
  );
  saveDialog = replaceSaveDialog();
  const env = { BROWSER_URL_PARAMS: "ENTRY=blank", PATH: saveDialog.path };
  application = await startApplication({ env });
  page = await application.page();
  await loadModules();
});
afterAll(async () => {
  await application?.stop();
  saveDialog?.remove();
});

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
  child.evaluate(() => Reflect.get(window.mindmapAPI ?? {}, "content"));

const listChildren = (): Promise<unknown[]> =>
  page.evaluate(() => [
    window.$getAllChildWindow?.().length,
    Object.keys(window).filter((key) => key.startsWith("mindmapAPI")),
  ]);

test("a window for any file name reads its object, closes, and is removed from the list", async () => {
  const file = "a&b#c,d%20.mm";
  expect(await openMindMap(file, "first")).toBe(false);
  const child = await application.page(`mindmap__id__${file}`);
  await child.waitForFunction(() => "mindmapAPI" in window, null, { polling: 50 });
  expect(await readObject(child)).toBe("first");
  expect(await openMindMap(file, "second")).toBe(true);
  expect(await readObject(child)).toBe("second");
  await expect
    .poll(() => child.evaluate(() => shellAPI.currentWindow.getSize()))
    .toEqual([700, 520]);

  await child.evaluate(() => void shellAPI.currentWindow.close());
  await expect.poll(listChildren).toEqual([0, []]);
});

test("an explicit logout closes the child windows, but not a lost connection or a request from a child", async () => {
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
  expect((await listChildren())[0]).toBe(2);
  await logOut(false);
  await waitFor("the children to close", () => child.isClosed() && gallery.isClosed());
  expect((await listChildren())[0]).toBe(0);
});

test("child windows close when their opener's page reloads", async () => {
  await openMindMap("b.mm", "");
  const child = await application.page("mindmap__id__b.mm");
  await page.evaluate(() => void desktopPage.ui.reloadWindow());
  await waitFor("the child to close", () => child.isClosed());
  await page.waitForFunction(() => !("desktopPage" in window), null, { polling: 50 });
  await loadModules();
});

/**
 * Runs a browser as another program on the same desktop, with a page that may use the clipboard.
 */
async function withOtherProgram(use: (other: Page) => Promise<void>): Promise<void> {
  const server = createServer((_, response) => response.end("<!doctype html>"));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    headless: false,
    args: ["--no-sandbox", "--ozone-platform=x11"],
    env: { ...process.env, DISPLAY: application.display },
  });
  try {
    const context = await browser.newContext();
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    const other = await context.newPage();
    await other.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    await use(other);
  } finally {
    await browser.close();
    server.close();
  }
}

test("text, HTML and a picture can be copied to another program and back", async () => {
  await withOtherProgram(async (other) => {
    await page.evaluate(() =>
      desktopPage.clipboard.write({ text: "你好 & <b>", html: "<p>你好 <b>Mia</b></p>" }),
    );
    const received = await other.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      const read = async (type: string) => (await item?.getType(type))?.text();
      return [await read("text/plain"), await read("text/html")];
    });
    expect(received[0]).toBe("你好 & <b>");
    expect(received[1]).toContain("你好 <b>Mia</b>");

    // Copies a picture here and compares its size and colour in the other program.
    const size = await page.evaluate(async () => {
      const svg =
        '<svg xmlns="http://www.w3.org/2000/svg"><rect width="300" height="150" fill="#f80"/></svg>';
      const viewUrl = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }));
      const file = { viewUrl, mediaWidth: 40, mediaHeight: 30 };
      await desktopPage.clipboard.writeBmpTiffImageFromFile(file);
      return desktopPage.clipboard.readImage().getSize();
    });
    expect(size).toEqual({ width: 40, height: 30 });
    const readPicture = async () => {
      const [item] = await navigator.clipboard.read();
      const picture = await createImageBitmap((await item?.getType("image/png")) as Blob);
      const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d");
      context?.drawImage(picture, 0, 0);
      const pixel = context?.getImageData(20, 20, 1, 1).data ?? [];
      return [picture.width, picture.height, ...pixel];
    };
    expect(await other.evaluate(readPicture)).toEqual([40, 30, 255, 136, 0, 255]);

    await other.evaluate(async () => {
      const canvas = new OffscreenCanvas(50, 20);
      canvas.getContext("2d")?.fillRect(0, 0, 50, 20);
      const item = new ClipboardItem({ "image/png": canvas.convertToBlob(), "text/plain": "x" });
      await navigator.clipboard.write([item]);
    });
    await expect.poll(() => page.evaluate(() => desktopPage.clipboard.readText())).toBe("x");
    const found = await page.evaluate(() => {
      const { clipboard } = desktopPage;
      return [clipboard.getNewImage(), clipboard.getNewImage()];
    });
    expect(found).toMatchObject([{ name: "clipboard-image-50x20.png", width: 50 }, null]);
  });
});

test("pictures of all formats can be copied, and other files show an error", async () => {
  const folder = join(application.folder, "pictures");
  mkdirSync(folder);
  const dot = "R0lGODlhAgABAIAAAP8AAAAAACH5BAAAAAAALAAAAAACAAEAAAICBAoAOw==";
  writeFileSync(join(folder, "100% a#.png"), Buffer.from(dot, "base64"));
  writeFileSync(join(folder, "text.png"), "text");
  const copy = (address: string) =>
    page.evaluate(async (url) => {
      try {
        await desktopPage.clipboard.writeImageFromUrl(url);
        return desktopPage.clipboard.readImage().getSize().width;
      } catch (error) {
        return Reflect.get(Object(error), "code");
      }
    }, address);
  expect(await copy(`file://${folder}/100% a#.png`)).toBe(2);
  await page.evaluate(() => desktopPage.clipboard.writeText(""));
  expect(await copy(`file://${folder}/100%25%20a%23.png`)).toBe(2);
  expect(await copy(join(folder, "text.png"))).toBe("CANNOT_HANDLE_IMAGE");
  expect(await copy("http://127.0.0.1:9/a.png")).toBe("HTTP_REQUEST_FAIL");
  expect(await copy(join(folder, "none.png"))).toBe("ENOENT");
});

test("selected files have their local path, and a cancelled selection doesn't affect the next one", async () => {
  const path = join(application.folder, "报告 1.txt");
  writeFileSync(path, "text");
  const choose = (answer: string, options: { filters: { extensions: string[] }[] }) =>
    page.evaluate(
      ([answer, options]) => {
        const chosen: unknown[] = Reflect.get(window, "chosen") ?? [];
        Object.assign(window, { chosen });
        desktopPage.dialog.showOpenDialog(options, (files) =>
          chosen.push([answer, files?.map((file) => file.path)]),
        );
        return document.querySelector<HTMLInputElement>("#fileOpenButton")?.accept;
      },
      [answer, options] as const,
    );
  const filters = [{ extensions: ["txt", "*", "image/gif", ""] }];
  const opened = page.waitForEvent("filechooser");
  expect(await choose("first", { filters })).toBe(".txt,image/gif");
  await opened;
  const session = await page.context().newCDPSession(page);
  for (const answer of ["second", "third"]) {
    await Promise.all([page.waitForEvent("filechooser"), choose(answer, { filters: [] })]);
    // Not `FileChooser.setFiles`, which passes copies without a path.
    const { root } = await session.send("DOM.getDocument");
    const field = { nodeId: root.nodeId, selector: "#fileOpenButton" };
    const { nodeId } = await session.send("DOM.querySelector", field);
    await session.send("DOM.setFileInputFiles", { nodeId, files: [path] });
    await expect
      .poll(() => page.evaluate(() => Reflect.get(window, "chosen").at(-1)))
      .toEqual([answer, [path]]);
  }
  expect(await page.evaluate(() => Reflect.get(window, "chosen").length)).toBe(2);
});

test("a file is saved at the selected path, and the next dialog starts in the same folder", async () => {
  const folder = join(application.folder, "saved here");
  mkdirSync(folder);
  saveDialog.answer(join(folder, "log.txt"));
  const save = { filename: "../a/log.txt" };
  await page.evaluate((options) => desktopPage.dialog.showSaveFileDialog("你好", options), save);
  expect(saveDialog.readQuestion()).toMatch(/Desktop\/log\.txt$/m);
  expect(readFileSync(join(folder, "log.txt"), "utf8")).toBe("你好");

  const saveImage = (url: string) =>
    page.evaluate(async (address) => {
      try {
        return await desktopPage.dialog.saveAsImageFromUrl(address);
      } catch (error) {
        return Reflect.get(Object(error), "code");
      }
    }, url);
  const copy = join(folder, "copy.txt");
  saveDialog.answer(copy);
  expect(await saveImage(`file://${folder}/log.txt`)).toBe(copy);
  expect(saveDialog.readQuestion()).toContain(join(folder, "log.txt"));
  expect(readFileSync(copy, "utf8")).toBe("你好");
  expect(await saveImage(`file://${folder}/gone.png`)).toBe("ENOENT");
  expect(readFileSync(copy, "utf8")).toBe("你好");

  const picture = join(folder, "picture.png");
  saveDialog.answer(picture);
  expect(await saveImage("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>")).toBe(
    picture,
  );
  expect(readFileSync(picture).subarray(1, 4).toString()).toBe("PNG");
  saveDialog.answer("");
  expect(await saveImage("data:image/png;base64,AA==")).toBeNull();
});

test("each name has one shortcut, and an empty one removes it", async () => {
  const registered = await page.evaluate(async () => {
    const { shortcut } = desktopPage;
    const states: boolean[] = [];
    for (const keys of ["Ctrl+Alt+J", "Ctrl+Alt+K", ""]) {
      await shortcut.registerGlobalShortcut("test", keys, () => {});
      for (const other of ["Ctrl+Alt+J", "Ctrl+Alt+K"])
        states.push(await shortcut.isGlobalShortcutRegistered(other));
    }
    return states;
  });
  expect(registered).toEqual([true, false, false, true, false, false]);
});

test("all sounds can be played without a sound device", async () => {
  const names = ["message", "jointone", "leavetone", "ring"];
  await page.evaluate((sounds) => sounds.forEach(desktopPage.sound.play), names);
  const listPlayed = () =>
    page.evaluate(
      () =>
        [...document.querySelectorAll("audio")].filter(({ currentTime }) => currentTime > 0.1)
          .length,
    );
  await expect.poll(listPlayed).toBe(names.length);
});

test("a message is shown on desktops without a notification service", async () => {
  const event = await page.evaluate(async () => {
    const shown = await desktopPage.notify.showNotification({ title: "Mia", body: "hi" });
    const name = await new Promise((resolve) => {
      for (const type of ["show", "error"]) shown.addEventListener(type, () => resolve(type));
    });
    shown.close();
    return name;
  });
  expect(event).toBe("show");
});

test("a selected window is captured until it closes, also behind other windows", async () => {
  await openMindMap("shared.mm", "");
  const child = await application.page("mindmap__id__shared.mm");
  await child.getByRole("alert").waitFor();
  await child.evaluate(() => {
    document.title = "To be shared";
    document.body.innerHTML = "";
    document.body.style.background = "#f80";
  });
  const findWindow = () =>
    page.evaluate(async () => {
      await shellAPI.currentWindow.focus();
      const stream = await desktopPage.displayMedia.getDisplayMediaStream({
        fetchDisplayInfo: true,
        displaySelector: (sources) => {
          const { display, thumbnail } = sources.find(({ type }) => type === "screen") ?? {};
          if (!display || !thumbnail) return null;
          return sources.find(({ name }) => name === "To be shared")?.id ?? null;
        },
      });
      if (!stream) return false;
      const video = Object.assign(document.createElement("video"), { id: "shared", muted: true });
      video.srcObject = stream;
      document.body.append(video);
      await video.play();
      return true;
    });
  await expect.poll(findWindow).toBe(true);
  const look = () =>
    page.evaluate(() => {
      const video = document.querySelector<HTMLVideoElement>("#shared");
      if (!video) return null;
      const context = new OffscreenCanvas(video.videoWidth, video.videoHeight).getContext("2d");
      context?.drawImage(video, 0, 0);
      const [red = 0, green = 0, blue = 0] = context?.getImageData(300, 300, 1, 1).data ?? [];
      return red > 200 && blue < 60 ? "orange" : green > 200 && red < 60 ? "green" : "other";
    });
  await expect.poll(look).toBe("orange");
  await child.evaluate(() => {
    document.body.style.background = "#0f0";
  });
  await expect.poll(look).toBe("green");

  await child.evaluate(() => void shellAPI.currentWindow.close());
  const hasEnded = () => {
    const stream = document.querySelector<HTMLVideoElement>("#shared")?.srcObject;
    return stream instanceof MediaStream && stream.getTracks()[0]?.readyState === "ended";
  };
  await expect.poll(() => page.evaluate(hasEnded)).toBe(true);
});

test("the window closes after its page has agreed and cleaned up", async () => {
  const requestClose = () => page.evaluate(() => void shellAPI.currentWindow.close());
  const note = join(application.folder, "note");
  await page.evaluate(async (path) => {
    const { config, fs, ui } = desktopPage;
    const told: unknown[] = [];
    Object.assign(window, { told });
    await ui.init(config);
    ui.setWindowRequestCloseHandler((reason) => told.push(reason) > 1);
    ui.setWindowBeforeCloseHandler(() => fs.outputFile(path, "cleaned up"));
  }, note);
  await requestClose();
  await expect.poll(() => page.evaluate(() => Reflect.get(window, "told"))).toEqual(["close"]);
  expect(await page.evaluate(() => desktopPage.ui.isWindowOpen())).toBe(true);
  // A second request within a second makes the main process ask whether to quit.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await requestClose();
  expect(await application.ended()).toBe(0);
  expect(readFileSync(note, "utf8")).toBe("cleaned up");
});
