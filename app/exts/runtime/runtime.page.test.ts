import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Stop } from "@/core/events";
import { ChatMessage } from "@/core/im/chat-message";
import { renderChatMessageContent, subscribeRenderFilter } from "@/core/im/chat-message-helper";
import { createUser, emitUserLoginEvent, setCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { triggerUIReady } from "@/core/ui";
import { openUrl } from "@/core/ui/url";
import { createExtension } from "@/exts/extension";
import {
  getInstalledExtensions,
  removeInstalledExtension,
  saveInstalledExtension,
} from "@/exts/extensions-db";
import { getExt, onExtensionChange } from "@/exts/exts";
import platform from "@/platform";
import { files } from "@/platform/testing/bridge";
import { loadExtensionsModules } from ".";

const REPORT = `
  const report = (hook) => (first) => { console.debug(NAME, hook, first?.name ?? first?.account); };
  for (const hook of ["onAttach", "onReady", "onUserLogin", "onUserLogout", "onDetach"]) {
    exports[hook] = report(hook);
  }
`;
const shippedFolder = platform.modules.buildIn.buildInPath;

const write = (path: string, text: string) => files.set(path, new TextEncoder().encode(text));

/** Writes a package to the disk and returns its manifest. */
function writePackage(folder: string, name: string, code: string, more: object = {}) {
  const pkg = { name, version: "1", type: "plugin", main: "main.js", usesPermissions: "@L6" };
  write(`${folder}/${name}/package.json`, JSON.stringify(pkg));
  write(`${folder}/${name}/main.js`, `const NAME = "${name}"; ${code}`);
  return { ...pkg, ...more };
}

let installTime = 100;

/** The first one installed comes first in the registry. */
function install(name: string, code = REPORT, more?: object) {
  const data = { localPath: `/exts/${name}`, installTime: installTime-- };
  return saveInstalledExtension(createExtension(writePackage("/exts", name, code, more), data));
}

let stop: Stop = () => undefined;
const report = vi.spyOn(console, "debug");
const takeReports = () => report.mock.calls.splice(0).map((call) => call.join(" "));

function logIn(account: string, permissions: string[]): User {
  const user = setCurrentUser(createUser({ server: "https://a.b", account }));
  user.permissions = permissions;
  user.status = "online";
  emitUserLoginEvent("login", user, null, false);
  return user;
}

beforeEach(() => {
  report.mockReset();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(async () => {
  stop();
  for (const extension of getInstalledExtensions()) {
    extension.detach();
    await removeInstalledExtension(extension);
  }
});

test("shipped packages start with the client, installed ones with the first login", async () => {
  write(`${shippedFolder}/extensions.json`, JSON.stringify(["rota"]));
  const view = 'exports.replaceViews = { "views/login/Form": () => null };';
  writePackage(shippedFolder, "rota", REPORT + view);
  await install("slow");
  await install("hot", REPORT, { hot: true });
  await install("off", REPORT, { optional: "1", enable: "0" });
  stop = await loadExtensionsModules();
  // Before anything is drawn: the login form takes the focus, and views wait while a field has it.
  expect(globalThis.replaceViews).toHaveProperty(["views/login/Form"]);
  triggerUIReady();
  expect(takeReports()).toEqual(["rota onAttach rota", "rota onReady rota"]);

  const mia = logIn("mia", ["@L6"]);
  await vi.waitFor(() => expect(report).toHaveBeenCalledTimes(7));
  const started = takeReports();
  expect(started[0]).toBe("rota onUserLogin mia");
  for (const name of ["slow", "hot"]) {
    const hooks = [`onAttach ${name}`, `onReady ${name}`, "onUserLogin mia"];
    expect(started.filter((text) => text.startsWith(name))).toEqual(
      hooks.map((hook) => `${name} ${hook}`),
    );
  }

  // The line is cut and comes back.
  emitUserLoginEvent("logout", mia, 1006, "", true);
  emitUserLoginEvent("login", mia, null, true);
  expect(takeReports().map((text) => text.split(" ")[1])).toEqual([
    ...Array(3).fill("onUserLogout"),
    ...Array(3).fill("onUserLogin"),
  ]);

  // Another account with other rights.
  logIn("tom", ["@L0"]);
  await vi.waitFor(() => expect(report).toHaveBeenCalledWith("hot", "onReady", "hot"));
  expect(takeReports()).toEqual([
    ...["slow onDetach slow", "hot onDetach hot", "rota onUserLogin tom"],
    ...["hot onAttach hot", "hot onReady hot"],
  ]);
  expect(getExt("slow")?.available).toBe(false);
  expect(getExt("hot")?.getError("module.onUserLogin()")).toContain("permission");
  logIn("mia", ["@L6"]);
  expect(getExt("hot")?.hasError).toBe(false);
});

test("views are drawn again once the code that they need has started", async () => {
  await install("paint");
  stop = await loadExtensionsModules();
  triggerUIReady();
  const drawn = vi.fn();
  onExtensionChange(() => drawn(getExt("paint")?.isModuleLoaded));
  logIn("mia", ["@L6"]);
  await vi.waitFor(() => expect(drawn).toHaveBeenLastCalledWith(true));
});

test("an account doesn't see what failed for the one before", async () => {
  const code = `exports.onUserLogin = ({ account }) => { if (account === "tom") throw new Error(); };`;
  await install("clerk", code);
  stop = await loadExtensionsModules();
  triggerUIReady();
  logIn("tom", ["@L6"]);
  const getError = () => getExt("clerk")?.getError("module.onUserLogin()");
  await vi.waitFor(() => expect(getError()).toContain("tom"));
  logIn("mia", ["@L6"]);
  expect(getError()).toBeNull();
});

test("packages change texts one after the other, also those that are shown already", async () => {
  const change = (code: string) => `exports.onRenderChatMessageContent = (html) => ${code};`;
  await install("a", change('html + "a"'));
  await install("b", change('{ if (html.endsWith("odd")) throw new Error(); return 7; }'));
  await install("c", change('html + "c"'));
  stop = await loadExtensionsModules();
  const message = new ChatMessage({ id: 1, content: "odd", contentType: "plain" });
  expect(renderChatMessageContent(message)).toBe("odd");
  triggerUIReady();
  const drawAgain = vi.fn();
  subscribeRenderFilter(drawAgain);
  logIn("mia", ["@L6"]);
  await vi.waitFor(() => expect(renderChatMessageContent(message)).toBe("oddac"));
  expect(drawAgain).toHaveBeenCalledOnce();
  for (const name of ["a", "b", "c"]) getExt(name)?.detach();
  await vi.waitFor(() => expect(renderChatMessageContent(message)).toBe("odd"));
});

test("an address still opens if a package fails to open it", async () => {
  const code = `exports.urlInspectors = { test: /./, open() { throw new Error("no"); } };`;
  await install("links", code);
  stop = await loadExtensionsModules();
  triggerUIReady();
  logIn("mia", ["@L6"]);
  await vi.waitFor(() => expect(getExt("links")?.isModuleLoaded).toBe(true));
  const openExternal = vi.fn(async () => undefined);
  Object.assign(platform.modules, { ui: { openExternal } });
  openUrl("https://example.com");
  expect(openExternal).toHaveBeenCalledWith("https://example.com");
});

test("a developer's theme is read anew with the start, not after each cut of the line", async () => {
  const theme = { name: "sea", type: "theme", version: "1", themes: [{ name: "sea" }] };
  write("/dev/sea/package.json", JSON.stringify({ ...theme, version: "2" }));
  await saveInstalledExtension(createExtension(theme, { localPath: "/dev/sea", isDev: true }));
  await install("next", "", { hot: true });
  stop = await loadExtensionsModules();
  triggerUIReady();
  const mia = logIn("mia", ["@L6"]);
  await vi.waitFor(() => expect(getExt("sea")?.version).toBe("2"));
  const before = getExt("sea");
  const untilNextRuns = () => vi.waitFor(() => expect(getExt("next")?.isModuleLoaded).toBe(true));
  await untilNextRuns();
  getExt("next")?.detach();
  emitUserLoginEvent("login", mia, null, true);
  await untilNextRuns();
  expect(getExt("sea")).toBe(before);
});
