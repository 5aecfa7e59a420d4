/*
 * Installs, replaces and uninstalls packages through the manager's public functions, with files
 * held in a map instead of on a disk. A test fills `archive`, the replaced `extractZip` writes it
 * into the temporary folder, and the paths left in `files` show what was moved, restored or
 * deleted. `answer` decides what the consent dialog returns, and `showConfirm` agrees unless a
 * test says otherwise. The order of the tests matters: the first one needs the dialog command to
 * be missing and registers it at its end for those that follow.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { showConfirm } from "@/components/modal";
import config from "@/config";
import { registerCommand } from "@/core/commander";
import { loadLanguage } from "@/core/lang";
import { createExtension } from "@/exts/extension";
import { getInstalledExtensions } from "@/exts/extensions-db";
import { getExt, initExtensions, triggerExtensionChange } from "@/exts/exts";
import { connectTestRuntime } from "@/exts/testing/runtime";
import platform from "@/platform";
import { files } from "@/platform/testing/bridge";
import { installExtensionFromFile, openInstallExtensionDialog, uninstallExtension } from ".";

// With `spy`, the module keeps its real code, but its exports can be given other results, as
// `beforeEach` does with `showConfirm`.
vi.mock("@/components/modal", { spy: true });

const { modules } = connectTestRuntime();
initExtensions();
// The replacement questions are compared word for word below, so their language has to be loaded
// first.
await loadLanguage("zh-cn");

const write = (path: string, text: string) => files.set(path, new TextEncoder().encode(text));
const VEXTS = "/home/user/userData/vexts";

/** Files of the archive that is unpacked next. */
let archive: Record<string, string> = {};
// The archive's path is ignored, so the files that the tests "choose" needn't exist.
localAPI.extractZip = async (_, { dir }) => {
  for (const [name, content] of Object.entries(archive)) write(`${dir}/${name}`, content);
};

/**
 * `main.js` holds the text of the manifest, which lets a test tell from the file's content which
 * version is in place.
 */
const install = (manifest: object) => {
  archive = { "package.json": JSON.stringify(manifest), "main.js": JSON.stringify(manifest) };
  return installExtensionFromFile("/home/user/package.vext");
};

let answer: unknown;
const ask = vi.fn(() => answer);
/**
 * Folders have the value null in `files` and are left out. Sorting makes the result independent of
 * the order in which files were written.
 */
const getPaths = () => [...files.keys()].filter((path) => files.get(path) !== null).sort();
const crm = { name: "crm", type: "plugin", version: "1.0", main: "main.js", hot: true };

beforeEach(async () => {
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
  // Loops over a copy, since uninstalling changes the installed extensions meanwhile.
  for (const extension of [...getInstalledExtensions()]) await uninstallExtension(extension);
  files.clear();
  files.set("/", null);
  for (const folder of ["/home", "/home/user", "/home/user/work"]) files.set(folder, null);
  answer = true;
  ask.mockClear();
  // The reset also drops answers queued with `mockResolvedValueOnce` that an earlier test didn't
  // use up.
  vi.mocked(showConfirm).mockReset().mockResolvedValue(true);
});

// Without the command the answer isn't `true`, which counts as a refusal, so the promise is
// rejected with undefined instead of an error.
test("nothing is installed while nobody can be asked", async () => {
  await expect(install(crm)).rejects.toBeUndefined();
  expect(getPaths()).toEqual([]);
  // Stays registered for the rest of the tests. Without it, every package with code would be
  // refused.
  registerCommand("showExtensionInstallDialog", ask);
});

test("a refused package leaves nothing behind", async () => {
  answer = false;
  await expect(install(crm)).rejects.toBeUndefined();
  expect(ask).toHaveBeenCalledOnce();
  expect(getPaths()).toEqual([]);
  expect(getExt("crm")).toBeUndefined();
});

const webApp = { name: "board", type: "app", version: "1.0", appType: "webView" };

// The number is how often the consent dialog must appear. `main: undefined` disappears in
// `JSON.stringify`, so the theme has no code. A web address alone needs no consent, but a page
// inside the package or an injected script does.
test.each([
  ["a plug-in", crm, 1],
  ["a theme", { ...crm, type: "theme", main: undefined, themes: [{ name: "red" }] }, 0],
  ["a web app", { ...webApp, webViewUrl: "https://board.example" }, 0],
  ["an app with a page of its own", { ...webApp, webViewUrl: "index.html" }, 1],
  [
    "a web app with a script",
    { ...webApp, webViewUrl: "https://a.example", injectScript: "run()" },
    1,
  ],
])("the user must agree to packages with code: %s", async (_, manifest, questions) => {
  expect(await install(manifest)).toBe(getExt(manifest.name));
  expect(ask).toHaveBeenCalledTimes(questions);
});

// Joined to the install folder as they are, "a/.." would mean `vexts` itself and "../../work"
// would mean /home/user/work. Encoding the slashes as %2F turns each name into a single folder
// name.
test.each([
  ["a/..", "a%2F.."],
  ["../../work", "..%2F..%2Fwork"],
  ["/home/user/work", "%2Fhome%2Fuser%2Fwork"],
])("the package %j stays in its own folder", async (name, folder) => {
  // This letter and the neighbouring package `map` would be lost if a name led to a folder outside
  // its own.
  write("/home/user/work/letter.txt", "Dear Lea");
  write(`${VEXTS}/map/main.js`, "");
  const before = getPaths();
  const extension = await install({ ...crm, name });
  expect(extension.mainFile).toBe(`${VEXTS}/${folder}/main.js`);
  const own = [`${VEXTS}/${folder}/main.js`, `${VEXTS}/${folder}/package.json`];
  expect(getPaths()).toEqual([...before, ...own].sort());
  extension.setConfig("colour", "red");
  await uninstallExtension(extension);
  expect(getPaths()).toEqual(before);
  expect(localStorage.getItem(extension.configStoreName)).toBeNull();
});

// 1.0 is lower than 2.0, so the question speaks of an update. The same version, or a missing one,
// which is shown as *, gets the question about replacing.
test.each([
  ["2.0", "要将“crm”从 1.0 更新到 2.0 吗？"],
  ["1.0", "已安装“crm” 1.0，要用“crm” 1.0 替换吗？"],
  [undefined, "已安装“crm” 1.0，要用“crm” * 替换吗？"],
])("the version %s replaces 1.0 after a question", async (version, question) => {
  const first = await install(crm);
  // The new record is created without this count, so finding 3 there later shows that saving
  // carries it over from the earlier record.
  first.data.noticeCount = 3;
  const [onDetach, onReady] = [vi.fn(), vi.fn()];
  // The first version is already running, so it is stopped and attached again to pick up the
  // module with the watched hooks.
  first.detach();
  modules[`${VEXTS}/crm/main.js`] = { onDetach, onReady };
  first.attach();

  // Refuses once. The second installation below gets the default answer, true.
  vi.mocked(showConfirm).mockResolvedValueOnce(false);
  await expect(install({ ...crm, version })).rejects.toBeUndefined();
  expect(getExt("crm")).toBe(first);
  expect(onDetach).not.toHaveBeenCalled();

  const next = await install({ ...crm, version });
  expect(showConfirm).toHaveBeenLastCalledWith(question);
  expect(getExt("crm")).toBe(next);
  expect(next.data.noticeCount).toBe(3);
  expect(new TextDecoder().decode(files.get(`${VEXTS}/crm/main.js`) ?? undefined)).toBe(
    JSON.stringify({ ...crm, version }),
  );
  expect(onDetach).toHaveBeenCalledOnce();
  expect(onReady).toHaveBeenCalledOnce();
});

// The failure comes after the new files have been moved into place. `saveAndStart` then starts the
// earlier record again, and `replaceFolder` removes the new folder and moves the old one back.
test("a package that can't be saved leaves the earlier version at work", async () => {
  const first = await install(crm);
  const before = getPaths();
  // The method is replaced on the prototype, where `localStorage` finds it.
  const setItem = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("The storage is full.", "QuotaExceededError");
  });
  await expect(install({ ...crm, version: "2.0" })).rejects.toThrow("full");
  setItem.mockRestore();
  expect(getExt("crm")).toBe(first);
  expect(first).toMatchObject({ isModuleLoaded: true, available: true });
  expect(getPaths()).toEqual(before);
  expect(new TextDecoder().decode(files.get(`${VEXTS}/crm/main.js`) ?? undefined)).toContain("1.0");
});

// The name is checked before any question is asked, and the server's record stays registered.
test("a name that the company's server uses is taken", async () => {
  const remote = createExtension({ ...crm, name: "map" }, { remote: true, remoteLoaded: true });
  triggerExtensionChange(remote, "add");
  await expect(install({ ...crm, name: "map" })).rejects.toMatchObject({
    code: "EXT_NAME_FROM_SERVER",
  });
  expect(getExt("map")).toBe(remote);
});

/** Chooses a file in the dialog. Returns what the caller is told. */
const choose = (path: string, isDev = false) =>
  new Promise<unknown[]>((resolve, reject) => {
    // `installFrom` uses only the path, which a plain `File` doesn't have, so it is defined here.
    vi.spyOn(platform.modules.dialog, "showOpenDialog").mockImplementation((_, callback) =>
      callback?.([Object.defineProperty(new File([], "chosen"), "path", { value: path })]),
    );
    // Refusals and failed installations arrive through the callback. Only an error thrown before
    // the dialog opens, as in a client that refuses packages, rejects the promise.
    openInstallExtensionDialog((...result) => resolve(result), isDev).catch(reject);
  });

test("a developer's folder is used in place, and never deleted", async () => {
  const folder = "/home/user/work";
  // Only the manifest is written. The code comes from the test runtime, so the module loads
  // although the folder has no main.js.
  write(`${folder}/package.json`, JSON.stringify(crm));
  const [developed] = await choose(`${folder}/package.json`, true);
  expect(developed).toMatchObject({ isDev: true, localPath: folder, isModuleLoaded: true });

  // A copy replaces it, which the developer then replaces by the folder again.
  const copied = await install(crm);
  expect(copied).toMatchObject({ isDev: false, localPath: `${VEXTS}/crm` });
  await choose(`${folder}/package.json`, true);
  // The copy under `vexts` has been deleted, because its folder differs from the developer's.
  expect(getPaths()).toEqual([`${folder}/package.json`]);
  // `copied` is no longer the record in use. The name leads to the developer's record, whose
  // folder is kept.
  await uninstallExtension(copied);
  expect(getPaths()).toEqual([`${folder}/package.json`]);
  expect(getExt("crm")).toBeUndefined();
});

// The earlier record has the same folder as the new one, so it mustn't be cleaned up after the
// replacement.
test("somebody who develops the installed copy itself keeps its files", async () => {
  await install(crm);
  const before = getPaths();
  const [developed] = await choose(`${VEXTS}/crm/package.json`, true);
  expect(developed).toMatchObject({ isDev: true, localPath: `${VEXTS}/crm` });
  expect(getPaths()).toEqual(before);
});

// "A.VEXT" also shows that the case of the extension doesn't matter: it is unpacked, and fails
// only because it has no package.json.
test.each([
  ["a picture", "/home/user/a.png", {}, "EXT_NOT_EXT_SOURCE"],
  ["an archive without manifest", "/home/user/A.VEXT", {}, "EXT_PACKAGE_INVALID"],
  ["a broken manifest", "/home/user/a.zip", { "package.json": "{,}" }, "EXT_PACKAGE_INVALID"],
  [
    "a package with a name of the client",
    "/home/user/a.zip",
    { "package.json": JSON.stringify({ ...crm, name: "home" }) },
    "EXT_NAME_RESERVED",
  ],
])("the user hears why %s can't be installed", async (_, path, content, code) => {
  archive = content;
  const [extension, error] = await choose(path);
  expect(extension).toBe(false);
  // A wrong file type is reported as a bare string, the other failures as errors with a `code`.
  expect(error instanceof Error ? Reflect.get(error, "code") : error).toBe(code);
  expect(getPaths()).toEqual([]);
});

test("a client can refuse all packages", async () => {
  const { system } = config;
  const allowed = system["localExtensions.enabled"];
  system["localExtensions.enabled"] = false;
  await expect(choose("/home/user/a.vext")).rejects.toThrow("disabled in this client");
  // The setting is shared by the whole module, so it gets its earlier value back.
  system["localExtensions.enabled"] = allowed;
});
