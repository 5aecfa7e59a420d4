import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";

let application: Application;
let main: Page;
let child: Page;

const childName = "gallery__id__a&b#c,d%20.png";

beforeAll(async () => {
  application = await startApplication();
  main = await application.page();
  await main.waitForFunction(() => document.body?.dataset.entry === "main");
  await main.evaluate((name) => {
    Object.assign(window, { "galleryAPI_a&b#c,d%20.png": { picture: 1 } });
    const query = new URLSearchParams({ ENTRY: "gallery", WIN_NAME: name });
    window.open(`${location.href.split("?")[0]}?${query}`, name, "width=700,height=600");
  }, childName);
  child = await application.page(childName);
  await child.waitForFunction(() => document.body?.dataset.entry === "gallery");
});
afterAll(() => application?.stop());

const dot =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

describe.each([
  ["a main window", () => main],
  ["a child window", () => child],
])("from %s", (_, getPage) => {
  test("files can be read, written and listed, and errors contain the reason", async () => {
    const folder = join(application.folder, "文件 #1");
    const answers = await getPage().evaluate(async (folder) => {
      const api = window.localAPI;
      const path = api.pathJoin(folder, "deep", "..", "a b.txt");
      const attempt = async (action: () => unknown) => {
        try {
          await action();
          return "no failure";
        } catch (error) {
          return [Reflect.get(Object(error), "code"), error instanceof Error];
        }
      };
      api.fsMkdirSync(folder, { recursive: true });
      api.fsWriteFileSync(path, "中文");
      await api.fsWriteFilePromise(`${path}2`, new Uint8Array([0, 255, 10]));
      await api.fsCopyFilePromise(path, `${path}3`);
      api.fsRenameSync(`${path}3`, `${path}4`);
      const answers = {
        text: [api.fsReadFileSync(path, "utf8"), await api.fsReadFilePromise(path, "utf8")],
        bytes: [
          [...api.fsReadFileSync(`${path}2`)],
          [...(await api.fsReadFilePromise(`${path}2`))],
        ],
        names: [api.fsReaddirSync(folder), await api.fsReaddirPromise(folder)],
        isDirectory: [api.fsIsDirectory(folder), await api.fsIsDirectoryPromise(`${folder}/none`)],
        size: await api.fsFileSizePromise(path),
        exists: [api.fsExistsSync(path), api.fsExistsSync(`${path}3`)],
        failures: [
          await attempt(() => api.fsReadFileSync(`${folder}/none`)),
          await attempt(() => api.fsReadFilePromise(`${folder}/none`)),
          await attempt(() => api.fsAccessSync(`${folder}/none`)),
          await attempt(() => api.fsRmPromise(folder)),
        ],
      };
      await api.fsRmPromise(folder, { recursive: true });
      return answers;
    }, folder);
    const names = ["a b.txt", "a b.txt2", "a b.txt4"];
    expect(answers).toEqual({
      text: ["中文", "中文"],
      bytes: [
        [0, 255, 10],
        [0, 255, 10],
      ],
      names: [names, names],
      isDirectory: [true, false],
      size: 6,
      exists: [true, false],
      failures: [
        ["ENOENT", true],
        ["ENOENT", true],
        ["ENOENT", true],
        ["ERR_FS_EISDIR", true],
      ],
    });
    expect(existsSync(folder)).toBe(false);
  });

  test("programs can be started and stopped, and return their output", async () => {
    const answers = await getPage().evaluate(async () => {
      const api = window.localAPI;
      const run = (command: string, args: string[], kill = false) =>
        new Promise((resolve) => {
          const program = api.spawn(command, args);
          let output = "";
          let failure = "";
          program.stdout.on("data", (text) => {
            output += text;
          });
          program.on("error", (error) => {
            failure = String(Reflect.get(error, "code"));
          });
          program.on("close", (code, signal) => resolve({ output, failure, code, signal }));
          if (kill) program.kill();
        });
      const line = await new Promise((resolve) => {
        api.exec("echo 中文; exit 4", {}, (error, stdout) =>
          resolve([error && Reflect.get(error, "code"), stdout]),
        );
      });
      return {
        echo: await run("echo", ["a"]),
        missing: await run("no-such-program", []),
        killed: await run("sleep", ["60"], true),
        line,
      };
    });
    expect(answers).toMatchObject({
      echo: { output: "a\n", failure: "", code: 0 },
      missing: { failure: "ENOENT" },
      killed: { code: null, signal: "SIGTERM" },
      line: [4, "中文\n"],
    });
  });

  test("system information, network and encryption are available", async () => {
    const answers = await getPage().evaluate(async () => {
      const api = window.localAPI;
      const key = "k".repeat(32);
      const iv = "v".repeat(16);
      return {
        platform: api.osPlatform(),
        uptime: api.osUptime() > 0,
        loopback: Object.values(api.osNetworkInterfaces())
          .flat()
          .some(({ internal }) => internal),
        servers: Array.isArray(api.dnsGetServers()),
        host: (await api.dnsLookupPromise("127.0.0.1")).address,
        unknownHost: await api
          .dnsLookupPromise("no-such-host.invalid")
          .catch((error) => error.name),
        secret: api.decrypt(api.encrypt("中文", key, iv), key, iv),
        buffer: [...api.BufferConcat([api.BufferFrom("é"), api.BufferFrom("ff00", "hex")])],
        gbk: [...(await api.iconv.encode("中", "gbk"))],
        query: api.querystringUnescape("a%20%E4%B8%AD%"),
        probe: typeof (await api.loadPingProbe()),
        paths: [window.shellAPI.getPath("temp"), window.shellAPI.getPath("userData")],
        page: location.href.startsWith(`file://${encodeURI(window.shellAPI.getAppPath())}`),
      };
    });
    expect(answers).toEqual({
      platform: process.platform,
      uptime: true,
      loopback: true,
      servers: true,
      host: "127.0.0.1",
      unknownHost: "Error",
      secret: "中文",
      buffer: [0xc3, 0xa9, 0xff, 0],
      gbk: [0xd6, 0xd0],
      query: "a 中%",
      probe: "function",
      paths: [join(application.folder, "tmp"), expect.stringContaining("tavrix")],
      page: true,
    });
  });

  test("clipboard and images respond synchronously", async () => {
    const answers = await getPage().evaluate((dot) => {
      const api = window.shellAPI;
      api.clipboardWrite({ text: "纯文本", html: "<b>纯文本</b>" });
      const both = [api.clipboardReadText(), api.clipboardReadHTML()];
      const noImage = api.clipboardReadImage().isEmpty();
      api.clipboardWriteImageFromDataURL(dot);
      const image = api.clipboardReadImage();
      return {
        both,
        noImage,
        size: image.getSize(),
        address: image.toDataURL().slice(0, 22),
        bytes: [...image.toPNG().slice(1, 4)],
        empty: api.nativeImageCreateFromPath("/no/such.png").isEmpty(),
      };
    }, dot);
    expect(answers).toEqual({
      both: ["纯文本", expect.stringContaining("<b>纯文本</b>")],
      noImage: true,
      size: { width: 1, height: 1 },
      address: "data:image/png;base64,",
      bytes: [0x50, 0x4e, 0x47],
      empty: true,
    });
  });

  test("the page can control its own window and is notified of changes", async () => {
    const answers = await getPage().evaluate(async () => {
      const { currentWindow, onWindowMaximize, ipcOff } = window.shellAPI;
      const news: string[] = [];
      const listener = () => news.push("maximized");
      onWindowMaximize(listener);
      await currentWindow.show();
      await currentWindow.setMinimumSize(500, 400);
      await currentWindow.setSize(800, 620);
      await currentWindow.maximize();
      while (!currentWindow.isMaximized() || news.length === 0) {
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
      ipcOff("window:event:maximize", listener);
      await currentWindow.unmaximize();
      while (currentWindow.isMaximized()) await new Promise((resolve) => setTimeout(resolve, 50));
      await currentWindow.maximize();
      while (!currentWindow.isMaximized()) await new Promise((resolve) => setTimeout(resolve, 50));
      await currentWindow.unmaximize();
      while (currentWindow.isMaximized()) await new Promise((resolve) => setTimeout(resolve, 50));
      return {
        news,
        isVisible: currentWindow.isVisible(),
        source: currentWindow.getMediaSourceId().startsWith("window:"),
      };
    });
    expect(answers).toEqual({
      news: ["maximized"],
      isVisible: true,
      source: true,
    });
    // The window manager reports the state before the size.
    await expect
      .poll(() => getPage().evaluate(() => window.shellAPI.currentWindow.getSize()))
      .toEqual([800, 620]);
  });

  test("each member has a service", async () => {
    const failures = await getPage().evaluate(async () => {
      const { shellAPI, tavoAPI } = window;
      const { currentWindow, currentWebContents } = shellAPI;
      const name = window.pageEnvironment.WIN_NAME ?? "";
      const calls: Record<string, () => unknown> = {
        title: () => currentWindow.setTitle("标题"),
        taskbar: () => currentWindow.setSkipTaskbar(false),
        flash: () => currentWindow.flashFrame(false),
        vibrancy: () => currentWindow.setVibrancy(null),
        above: () => currentWindow.moveAbove(currentWindow.getMediaSourceId()),
        minimize: () => currentWindow.minimize(),
        isMinimized: () => currentWindow.isMinimized(),
        restore: () => currentWindow.restore(),
        hide: () => currentWindow.hide(),
        show: () => currentWindow.show(),
        focus: () => currentWindow.focus(),
        isFocused: () => currentWindow.isFocused(),
        fullScreen: () => currentWindow.setFullScreen(false),
        isFullScreen: () => currentWindow.isFullScreen(),
        selectAll: () => currentWebContents.selectAll(),
        copy: () => currentWebContents.copy(),
        zoom: () => currentWebContents.zoomFactor(1),
        loginItem: () => shellAPI.getLoginItemSettings(),
        setLoginItem: () => shellAPI.setLoginItemSettings({ openAtLogin: false }),
        locale: () => shellAPI.getLocale(),
        folder: () => shellAPI.getPath("downloads"),
        windows: () => shellAPI.desktopCapturerGetSources({ types: ["window"] }),
        openPath: () => shellAPI.shellOpenPath("/no/such/file"),
        showItem: () => shellAPI.shellShowItemInFolder("/no/such/file"),
        releaseShortcuts: () => shellAPI.globalShortcutUnregisterAll(),
        performance: () => shellAPI.ipc.send.perf_message({}),
        language: () => tavoAPI.changeLang(name, "zh-cn", { "app.title": "Tavrix" }),
        ready: () => tavoAPI.handleMainWinUIReady(name, {}),
        tooltip: () => tavoAPI.setTrayTooltip(name, "提示"),
        trayTitle: () => tavoAPI.setTrayTitle(name, "1"),
        flashTray: () => tavoAPI.flashTray(name, false),
        grayTray: () => tavoAPI.setTrayToGray(name, false),
        closeOther: () => tavoAPI.closeWindow("no-such-window", true),
      };
      const failures: string[] = [];
      for (const [call, run] of Object.entries(calls)) {
        try {
          await run();
        } catch (error) {
          failures.push(`${call}: ${error}`);
        }
      }
      return failures;
    });
    expect(failures).toEqual([]);
  });

  test("desktop services respond, and refuse unsafe or unsupported requests", async () => {
    const answers = await getPage().evaluate(async () => {
      const api = window.shellAPI;
      const fails = (call: Promise<unknown>) =>
        call.then(
          () => false,
          () => true,
        );
      const url = "http://127.0.0.1:9/";
      await api.cookiesSet({ url, name: "a", value: "1", path: "/" });
      const cookies = await api.cookiesGet({ name: "a" });
      await api.cookiesRemove(url, "a");
      const isRegistered = await api.globalShortcutRegister("test", "Ctrl+Alt+F9", () => {});
      const registered = await api.globalShortcutIsRegistered("Ctrl+Alt+F9");
      await api.globalShortcutUnregister("test", "Ctrl+Alt+F9");
      return {
        name: await api.getName(),
        dark: typeof (await api.getShouldUseDarkColors()),
        displays: (await api.getAllDisplays()).length > 0,
        cookies: [cookies.length, (await api.cookiesGet({ name: "a" })).length],
        shortcut: [isRegistered, registered, await api.globalShortcutIsRegistered("Ctrl+Alt+F9")],
        menu: (await api.menuBuildFromTemplate([{ label: "a", submenu: [{ role: "copy" }] }]))
          .length,
        screens: (await window.tavoAPI.getDesktopSources({ types: ["screen"] })).map((source) =>
          source.thumbnail.dataUrl.slice(0, 22),
        ),
        dock: await fails(api.dockSetBadge("1")),
        program: await fails(api.shellOpenExternal("some-program://run")),
      };
    });
    expect(answers).toEqual({
      name: "Tavrix",
      dark: "boolean",
      displays: true,
      cookies: [1, 0],
      shortcut: [true, true, false],
      menu: 1,
      screens: ["data:image/png;base64,"],
      dock: true,
      program: true,
    });
  });
});

test("the child window reads the current object of its opener at each access", async () => {
  const read = () => child.evaluate(() => JSON.stringify(Reflect.get(window, "galleryAPI")));
  expect(await read()).toBe('{"picture":1}');
  await main.evaluate(() => {
    Object.assign(window, { "galleryAPI_a&b#c,d%20.png": { picture: 2 } });
  });
  expect(await read()).toBe('{"picture":2}');
});

test("programs started by a page end when it reloads", async () => {
  const file = join(application.folder, "pid");
  await main.evaluate((file) => {
    window.localAPI.exec(`echo $$ > '${file}'; exec sleep 600`);
  }, file);
  const id = Number(
    await waitFor("the program", () => existsSync(file) && readFileSync(file, "utf8")),
  );
  await main.evaluate(() => void window.shellAPI.currentWindow.reload());
  await waitFor("its end", () => !existsSync(`/proc/${id}`));
});

test("a child window can close itself by name, and the others are notified", async () => {
  await main.waitForFunction(() => document.body?.dataset.entry === "main");
  await main.evaluate(() => {
    const closed: string[] = [];
    Object.assign(window, { closed_: closed });
    window.shellAPI.ipc.on["app.childWindow.closed"]((_event, name) => closed.push(name));
  });
  await child.evaluate((name) => void window.tavoAPI.closeWindow(name, true), childName);
  await main.waitForFunction(
    (name) => Object(Reflect.get(window, "closed_")).includes(name),
    childName,
  );
});
