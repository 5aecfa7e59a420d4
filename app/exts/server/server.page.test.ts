import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getCommand } from "@/core/commander";
import "@/core/commander/extension-commands";
import { loadLanguage } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { createExtension, setExtensionUser } from "@/exts/extension";
import { saveInstalledExtension, setInstalledExtensionChangeListener } from "@/exts/extensions-db";
import { getExt, getExts, triggerExtensionChange } from "@/exts/exts";
import "@/exts/runtime";
import { setExtensionDisabled } from "@/exts/manager";
import platform from "@/platform";
import type { DownloadOptions } from "@/platform/desktop/download";
import { files } from "@/platform/testing/bridge";
import { md5 } from "@/utils/md5";
import {
  applyExtensionStates,
  detachServerExtensions,
  fetchServerExtensions,
  getEntryVisitUrl,
  hasServerList,
  startServerExtensions,
} from ".";

/** Packages register their version as a command. */
const CODE = "exports.commands = { ['v' + VERSION]: () => VERSION };";

const write = (path: string, text: string) => files.set(path, new TextEncoder().encode(text));

const download = vi.fn(async (url: string, target: string, _options: DownloadOptions) => {
  write(target, url);
  return target;
});
Object.assign(platform.modules.net, { downloadFileWithRequest: download });
/** The name of an archive tells its content. */
localAPI.extractZip = async (archive, { dir }) => {
  const url = new TextDecoder().decode(files.get(archive) ?? undefined);
  const [name, version, flags = ""] = url.split("/").slice(-3);
  if (flags === "torn") throw new Error("The archive is damaged.");
  const hot = flags !== "cold";
  const manifest = { name, version, type: "module", main: "main.js", usesPermissions: "@L5" };
  files.set(dir, null);
  write(`${dir}/package.json`, JSON.stringify({ ...manifest, vext: { type: "plugin", hot } }));
  write(`${dir}/main.js`, `const VERSION = "${version}"; ${CODE}`);
};

function describe(name: string, version: string, flags = "hot", more: object = {}) {
  const address = `https://a.b/?token=t0p&file=/${name}/${version}/${flags}`;
  return { name, version, type: "plugin", download: address, md5: md5(address), ...more };
}

const board = { name: "board", type: "app", webViewUrl: "https://a.b/board", entryID: 1 };

function receive(method: string, data: unknown, module?: string, result = "success"): unknown {
  const message = SocketMessage.receive({ method, data, module, result });
  const handler = socket.getHandler(module ? `${module}/${method}` : method);
  if (!message || typeof handler !== "function") throw new Error(method);
  return handler(message, socket);
}

const offer = (...entries: readonly object[]) => receive("extensionGetList", entries);
const isRunning = (name: string, version: string) =>
  getCommand(`extension.${name}.v${version}`) !== undefined;
const untilRunning = (name: string, version: string) =>
  vi.waitFor(() => expect(isRunning(name, version)).toBe(true));

function logIn(account: string) {
  const user = setCurrentUser(createUser({ server: "https://a.b", account }));
  user.permissions = ["@L6"];
  user.status = "online";
  setExtensionUser(user);
  fetchServerExtensions();
  return user;
}

await loadLanguage("zh-cn");
startServerExtensions();

beforeEach(() => {
  for (const method of ["error", "warn"] as const) vi.spyOn(console, method).mockReturnValue();
  vi.spyOn(socket, "send").mockResolvedValue(SocketMessage.create("extensionGetList"));
  download.mockClear();
  logIn("mia");
});
afterEach(() => detachServerExtensions());

test("packages are downloaded once, and run on while the list says the same", async () => {
  const manual = { ...board, name: "manual", appType: "browser" };
  const unreadable = { ...board, name: "odd", vext: { type: "theme" } };
  offer(unreadable, board, manual, describe("crm", "1"), describe("rota", "1", "cold"));
  await Promise.all([untilRunning("crm", "1"), untilRunning("rota", "1")]);
  expect(getExt("board")).toMatchObject({ available: true, webViewUrl: board.webViewUrl });
  expect(getExt("manual")).toMatchObject({ isOpenInBrowser: true });
  // In the order of the list.
  expect(getExts().map(({ name }) => name)).toEqual(["board", "manual", "crm", "rota"]);
  const before = ["board", "crm", "rota"].map((name) => getExt(name));
  fetchServerExtensions();
  offer(board, describe("crm", "1"), describe("rota", "1", "cold"));
  expect(["board", "crm", "rota"].map((name) => getExt(name))).toEqual(before);
  expect(download).toHaveBeenCalledTimes(2);

  detachServerExtensions();
  expect(before.map((extension) => extension && getExt(extension.name))).toEqual([
    ...Array(3).fill(undefined),
  ]);
  expect(isRunning("crm", "1")).toBe(false);
  fetchServerExtensions();
  offer(describe("crm", "1"));
  await untilRunning("crm", "1");
  expect(download).toHaveBeenCalledTimes(2);
});

test("a new version takes over when it is there; withdrawn ones go", async () => {
  offer(describe("crm", "1"), describe("plan", "1", "cold"), describe("map", "1"));
  await untilRunning("map", "1");
  offer(describe("crm", "2"), describe("plan", "2", "cold"));
  expect([isRunning("crm", "1"), isRunning("map", "1")]).toEqual([true, false]);
  await untilRunning("crm", "2");
  expect([isRunning("crm", "1"), getExt("map")]).toEqual([false, undefined]);
  // It can only change with the next start of the client.
  expect(isRunning("plan", "1")).toBe(true);
  offer();
  expect([getExt("crm"), getExt("plan")]).toEqual([undefined, undefined]);
});

test("a refused list is an answer, too, and changes nothing", async () => {
  expect(hasServerList()).toBe(false);
  const refuse = () => receive("extensionGetList", undefined, undefined, "fail");
  refuse();
  expect(hasServerList()).toBe(true);
  offer(describe("crm", "1"));
  await untilRunning("crm", "1");
  refuse();
  expect(isRunning("crm", "1")).toBe(true);
});

test.each([
  ["another digest", { md5: "0".repeat(32) }, "不一致"],
  ["no digest", { md5: undefined }, "不一致"],
  ["a damaged archive", describe("bad", "1", "torn"), "读取扩展包"],
])("a package with %s doesn't run, and its record says why", async (_, more, reason) => {
  const earlier = describe("crm", "1");
  offer(earlier);
  await untilRunning("crm", "1");
  offer(earlier, describe("bad", "1", "hot", more), describe("last", "1"));
  await untilRunning("last", "1");
  expect(getExt("bad")).toMatchObject({ available: false, loadRemoteFailed: true });
  expect(getExt("bad")?.getError("download")).toContain(reason);
  expect(getExt("bad")?.getError("download")).not.toContain("t0p");
  // It is tried again with the next list.
  offer(earlier, describe("bad", "1"), describe("last", "1"));
  await untilRunning("bad", "1");
  // A broken update doesn't harm the version that runs.
  offer({ ...describe("crm", "2"), ...more, name: "crm" }, describe("last", "2"));
  await untilRunning("last", "2");
  expect(isRunning("crm", "1")).toBe(true);
  expect(getExt("crm")?.getError("download")).toContain(reason);
});

test("choices of the user count, also those of other devices, and aren't written back", async () => {
  const { config } = logIn("lea");
  config.set("extsState", { on: false, off: true, fixed: true });
  const share = vi.spyOn(config, "addExtStateToConfig");
  const optional = { optional: "1", enable: "0" };
  const names = ["on", "off", "unknown", "fixed"];
  offer(...names.map((name) => describe(name, "1", "hot", name === "fixed" ? {} : optional)));
  await untilRunning("fixed", "1");
  expect(names.filter((name) => isRunning(name, "1"))).toEqual(["on", "fixed"]);
  config.set("extsState", { on: true, off: false });
  applyExtensionStates();
  await untilRunning("off", "1");
  expect(isRunning("on", "1")).toBe(false);
  expect(share).not.toHaveBeenCalled();
});

test("each account has its own choices, also about web apps", async () => {
  const optional = { ...board, optional: "1" };
  const isOff = () => getExt("board")?.disabled;
  logIn("lea").config.set("extsState", { board: true });
  offer(optional);
  expect(isOff()).toBe(true);
  logIn("tom");
  offer(optional);
  expect(isOff()).toBe(false);
  setExtensionDisabled(createExtension(optional, { remote: true }));
  expect(isOff()).toBe(true);
  logIn("ann");
  offer(optional);
  expect(isOff()).toBe(false);
});

test("an entry without a package uses no file of this computer", async () => {
  for (const folder of ["", "/home"]) write(`${folder}/index.js`, `const VERSION = 1; ${CODE}`);
  const entry = { type: "plugin", version: "1", usesPermissions: "@L6" };
  const named = { ...entry, name: "b", main: "/home/index.js" };
  const page = { ...board, name: "c", webViewUrl: "home/index.html" };
  offer({ ...entry, name: "a" }, named, page, describe("last", "1"));
  await untilRunning("last", "1");
  expect([isRunning("a", "1"), isRunning("b", "1")]).toEqual([false, false]);
  expect(getExt("c")).toMatchObject({ webViewUrl: undefined, isLocalWebView: false });
});

test("a download that got stuck doesn't hold up the next account, or the same one after a cut", async () => {
  const isStuck = vi.fn();
  for (const _ of ["mia", "mia again"]) {
    download.mockImplementationOnce((_url, _target, { signal }) => {
      isStuck();
      return new Promise((_resolve, reject) => {
        signal?.addEventListener("abort", () => reject(signal.reason));
      });
    });
  }
  offer(describe("stuck", "1"));
  await vi.waitFor(() => expect(isStuck).toHaveBeenCalledOnce());
  fetchServerExtensions();
  await vi.waitFor(() => expect(isStuck).toHaveBeenCalledTimes(2));
  expect(getExt("stuck")?.hasError).toBe(false);
  detachServerExtensions();
  logIn("tom");
  offer(describe("next", "1"));
  await untilRunning("next", "1");
});

test("a package of the server replaces an installed one until it is withdrawn", async () => {
  write("/exts/crm/main.js", `const VERSION = "own"; ${CODE}`);
  const manifest = { name: "crm", type: "plugin", main: "main.js", hot: true, version: "1" };
  const own = createExtension({ ...manifest, usesPermissions: "@L5" }, { localPath: "/exts/crm" });
  setInstalledExtensionChangeListener(triggerExtensionChange);
  await saveInstalledExtension(own);
  own.hotAttach();
  offer(describe("crm", "2"));
  expect(isRunning("crm", "own")).toBe(true);
  await untilRunning("crm", "2");
  expect(isRunning("crm", "own")).toBe(false);
  offer();
  await untilRunning("crm", "own");
  expect(isRunning("crm", "2")).toBe(false);
});

test("visits are sent one after the other, and end with the session", async () => {
  const answers: ((address: unknown) => void)[] = [];
  const ask = vi
    .spyOn(socket, "sendAndListen")
    .mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const [first, second] = [getEntryVisitUrl("1"), getEntryVisitUrl({ name: "crm" }, "https://c")];
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  answers[0]?.(receive("visit", "https://a.b/1", "entry"));
  expect(await first).toBe("https://a.b/1");
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  expect(ask.mock.calls.map(([message]) => Object(message).requestData.params)).toEqual([
    { entryID: "1", referer: "" },
    { entryID: "crm", referer: "https://c" },
  ]);
  const third = getEntryVisitUrl("3");
  detachServerExtensions();
  for (const visit of [second, third]) await expect(visit).rejects.toThrow("logged out");
  expect(answers).toHaveLength(2);
});
