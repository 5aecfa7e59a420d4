/** People and developers install extensions by hand. */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeZip } from "@dev-server/files/zip";
import { changeManifest, packArchive } from "@dev-server/packages/archive";
import { ABBREVIATIONS, CLOCKS } from "@dev-server/packages/sources";
import { type DevServer, startDevServer } from "@dev-server/server";
import { startWebSite } from "@host/testing/web-site";
import { mountSmallDisk } from "@tests/small-disk";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { Extension } from "@/exts/base-extension";
import { type Application, startApplication, waitFor } from "./harness/application";
import { logInAs, openMainWindow } from "./harness/main-window";

const disk = mountSmallDisk(80);

let server: DevServer;
let application: Application;
let page: Page;
/** Where the packages lie that are installed. */
let folder: string;
let data: string;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  application = await startApplication({
    config: { ui: { defaultLang: "en" } },
    ...(disk && { env: { XDG_CONFIG_HOME: disk.folder } }),
  });
  page = await openMainWindow(application);
  folder = join(application.folder, "packages");
  mkdirSync(folder);
  data = await page.evaluate(() => $platform.env.dataPath);
  await logInAs(page, server);
  await open("");
});
afterAll(async () => {
  await application?.stop();
  disk?.remove();
  await server?.stop();
});

const open = (params: string) =>
  page.evaluate((path) => {
    location.hash = path;
  }, `#/exts/app/extensions${params}`);
const row = (name: string) => page.locator(".app-extension-item", { hasText: name });
const button = (name: string) => page.getByRole("button", { name, exact: true });

/** A dialog that is disappearing can still have such a button. */
const confirm = (): Promise<void> =>
  page.locator("[role=dialog].in").getByRole("button", { name: "OK", exact: true }).click();

/** Waits for an error message and closes it. */
async function readFailure(text: string): Promise<void> {
  const message = page.getByRole("alert").filter({ hasText: text });
  await message.getByRole("button", { name: "Close" }).click();
  await message.waitFor({ state: "detached" });
}

/** Clicks a button that opens the file dialog, and chooses a file there. */
async function choose(opener: string, path: string): Promise<void> {
  await Promise.all([page.waitForEvent("filechooser"), page.getByText(opener).click()]);
  const session = await page.context().newCDPSession(page);
  const { root } = await session.send("DOM.getDocument");
  const field = { nodeId: root.nodeId, selector: "#fileOpenButton" };
  const { nodeId } = await session.send("DOM.querySelector", field);
  await session.send("DOM.setFileInputFiles", { nodeId, files: [path] });
  await session.detach();
}

function install(name: string, archive: Buffer): Promise<void> {
  const path = join(folder, name);
  writeFileSync(path, archive);
  return choose("Install from file", path);
}

async function uninstall(name: string): Promise<void> {
  await open("");
  await row(name).click();
  await button("Uninstall").click();
  await confirm();
  await row(name).waitFor({ state: "detached" });
}

async function restart(): Promise<void> {
  await Promise.all([
    page.waitForEvent("load"),
    page.evaluate(() => shellAPI.currentWindow.reload()).catch(() => {}),
  ]);
  await openMainWindow(application);
  await logInAs(page, server);
}

/** Files that installations have left behind. */
const leftovers = () =>
  ["temp", "vexts"].flatMap((name) =>
    existsSync(join(data, name)) ? readdirSync(join(data, name)) : [],
  );

test("links open a category of extensions, also while the app is open", async () => {
  for (const [type, name] of Object.entries({ theme: "Themes", app: "Apps" })) {
    await open(`/type=${type}`);
    await page.getByRole("tab", { name, selected: true }).waitFor();
  }
  await page.getByRole("tab", { name: "All" }).click();
  await page.getByRole("tab", { name: "All", selected: true }).waitFor();
});

test("an extension is installed after a confirmation, and can be disabled and uninstalled", async () => {
  const archive = packArchive(ABBREVIATIONS);
  await install("abbreviations.vext", archive);
  await page.getByText("Change how messages are shown").waitFor();
  await button("Cancel").click();
  await expect.poll(leftovers).toEqual([]);
  expect(await row("Abbreviations").count()).toBe(0);

  await install("abbreviations.vext", archive);
  await button("Install").click();
  await row("Abbreviations").click();
  await button("Disable").click();
  await row("Abbreviations").getByText("disabled").waitFor();
  await button("Enable").click();
  await button("Disable").waitFor();
  await expect.poll(leftovers).toEqual(["abbreviations"]);

  await button("Uninstall").click();
  await confirm();
  await row("Abbreviations").waitFor({ state: "detached" });
  await expect.poll(leftovers).toEqual([]);
});

test("an app shows a page of its extension after its script, and no link can replace it", async () => {
  const sources = {
    ...changeManifest(CLOCKS, { webViewStartScript: "start.js" }),
    "start.js": "started = document.scripts.length;",
  };
  await install("clocks.vext", packArchive(sources));
  await page.getByText("Use the desktop and the system").waitFor();
  await button("Install").click();
  await row("Office clocks").waitFor();

  const go = (params: string) =>
    page.evaluate((path) => {
      location.hash = path;
    }, `#/exts/app/office-clocks${params}`);
  const findClocks = () =>
    page.frames().find((frame) => frame.url().includes("/office-clocks/index.html"));
  const findNote = async () => (await waitFor("the clocks", findClocks)).locator("#note");
  await go("");
  await (await findNote()).fill("London calls at nine");
  expect(await findClocks()?.evaluate("started")).toBe(0);
  await go(`/redirect=${encodeURIComponent(server.address)}`);
  await expect.poll(() => page.evaluate(() => location.hash)).toBe("#/exts/app/office-clocks");
  expect(await page.getByRole("dialog").count()).toBe(0);
  await page.locator(".app-exts-tab", { hasText: "Office clocks" }).getByRole("button").click();
  await expect.poll(findClocks).toBeUndefined();
  await go("");
  const note = await findNote();
  await expect.poll(() => note.inputValue()).toBe("London calls at nine");

  await uninstall("Office clocks");
});

test("a web page that was installed without a confirmation can only change the colours of its app", async () => {
  const script = `addEventListener("tavo-ready", () => {
    callKRTCommand("showMessager", ["attacked"]);
    callKRTCommand("setAppHeaderStyle", "visitors", JSON.stringify({ background: "rgb(1, 2, 3)" }));
  });`;
  const site = await startWebSite({ "/": `<!doctype html><script>${script}</script>` });
  onTestFinished(() => site.stop());
  const vext = { type: "app", appType: "webView", webViewUrl: site.origin };
  const manifest = { name: "visitors", version: "1.0.0", vext };
  await open("");
  await install("visitors.vext", packArchive({ "package.json": JSON.stringify(manifest) }));
  await row("visitors").waitFor();
  await page.evaluate(() => {
    location.hash = "#/exts/app/visitors";
  });
  const header = page.locator(".web-app-header > div");
  await expect
    .poll(() => header.evaluate((box) => getComputedStyle(box).backgroundColor))
    .toBe("rgb(1, 2, 3)");
  expect(await page.getByText("attacked").count()).toBe(0);
  await uninstall("visitors");
});

test("an error in an extension is shown with its line, and the corrected extension can be reloaded", async () => {
  const own = join(folder, "own");
  cpSync(join("dev-server", "packages", "abbreviations"), own, { recursive: true });
  await button("More actions").first().click();
  await choose("Load extension in development", join(own, "package.json"));
  await button("Install").click();
  await row("In development").waitFor();

  const main = join(own, "index.js");
  const code = readFileSync(main, "utf8");
  writeFileSync(main, `// Broken\nconst = 1;\n${code}`);
  await button("Reload extension").click();
  await row("In development").getByText("own/index.js:2").waitFor();
  writeFileSync(main, code);
  await button("Reload extension").click();
  await page.getByText("own/index.js:2").waitFor({ state: "detached" });

  await row("In development").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Uninstall" }).click();
  await confirm();
  await row("In development").waitFor({ state: "detached" });
  expect(readFileSync(main, "utf8")).toBe(code);
});

test("an extension that can't be installed shows an error, and the previous version is kept", async () => {
  await install("abbreviations.vext", packArchive(ABBREVIATIONS));
  await button("Install").click();
  await row("Abbreviations").waitFor();
  const outside = { name: "../../outside.txt", content: "I'm out" };
  await install("outside.vext", makeZip([{ name: "package.json", content: "{}" }, outside]));
  await readFailure("The extension’s package can’t be read.");
  expect(existsSync(join(data, "outside.txt"))).toBe(false);
  await install("broken.vext", makeZip([{ name: "package.json", content: "{" }]));
  await readFailure("no valid package.json");

  if (disk) {
    const next = changeManifest(ABBREVIATIONS, { version: "2.0.0" });
    disk.fill(100_000);
    await install("next.vext", packArchive({ ...next, "data.txt": "x".repeat(1_000_000) }));
    await readFailure("The disk is full.");
    disk.empty();
  }
  await row("Abbreviations").getByText("v1.0.0").waitFor();
  await expect.poll(leftovers).toEqual(["abbreviations"]);
  expect(readdirSync(join(data, "vexts", "abbreviations"))).toEqual(["index.js", "package.json"]);

  await restart();
  const describe = () =>
    page.evaluate(() => {
      const extension = ExtsRuntime?.exts.getExt("abbreviations") as Extension | undefined;
      return [extension?.isModuleLoaded, extension?.hasError];
    });
  await expect.poll(describe).toEqual([true, false]);
});

/** Draws all views of the client within views of its own. */
const WRAPPER = `
  const { createElement } = require("react");
  const Wrapper = ({ OriginalView, ...props }) => createElement(OriginalView, props);
  const names = ["chats", "common", "contacts", "exts", "index", "login", "main"].flatMap((table) =>
    Object.entries(require("views/" + table))
      .filter(([, view]) => typeof view === "function")
      .map(([name]) => "views/" + table + "/" + name));
  exports.replaceViews = {
    ...Object.fromEntries(names.map((name) => [name, Wrapper])),
    "views/chats/ChatTitle": (props) =>
      createElement("div", null, createElement(Wrapper, props), "Wrapped"),
  };`;

test("an extension can replace all views while somebody types, and nothing is lost", async () => {
  const vext = { type: "plugin", usesPermissions: ["@L6"] };
  const manifest = { name: "wrapper", version: "1.0.0", main: "index.js", vext };
  await open("");
  const files = { "package.json": JSON.stringify(manifest), "index.js": WRAPPER };
  await install("wrapper.vext", packArchive(files));
  await button("Install").click();
  await row("wrapper").getByText("Restart needed").waitFor();
  await page.evaluate(() => {
    location.hash = "#/chats";
  });
  await restart();

  const chat = page.locator(".app-chat:not(.hidden)");
  const box = chat.locator(".app-chat-sendbox-editor");
  await box.waitFor();
  let typed = "";
  const type = async (text: string) => {
    await page.keyboard.type(text);
    typed += text;
  };
  while ((await chat.getByText("Wrapped").count()) === 0) await type("still here ");
  await type("and there");
  expect(await box.innerText()).toBe(typed);

  for (const section of ["contacts", "exts/app/home", "exts/app/extensions"]) {
    await page.evaluate((path) => {
      location.hash = `#/${path}`;
    }, section);
    await page.locator(".app-container:not([hidden], .is-hidden, .hidden)").first().waitFor();
  }
  const errors = await page.evaluate(() => {
    const extension = ExtsRuntime?.exts.getExt("wrapper") as Extension | undefined;
    return extension?.errors.filter(({ name }) => name.startsWith("replaceViews"));
  });
  expect(errors).toEqual([]);
  expect(await page.locator(".error-panel").count()).toBe(0);

  await uninstall("wrapper");
  await page.evaluate(() => {
    location.hash = "#/chats";
  });
  await chat.getByText("Wrapped").waitFor({ state: "detached" });
  expect(await box.innerText()).toBe(typed);
});
