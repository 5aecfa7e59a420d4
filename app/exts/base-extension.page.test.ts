import { beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { createExtension } from "./extension";
import { connectTestRuntime } from "./testing/runtime";

const runtime = connectTestRuntime();
const manifest = { name: "tickets", type: "plugin", version: "1.0", main: "main.js", hot: true };
const data = { localPath: "/exts/tickets" };
const MAIN = "/exts/tickets/main.js";

const createTickets = (members: object = {}) => createExtension({ ...manifest, ...members }, data);

/** Creates the extension and runs its code. */
function attach(module: object | (() => object), members?: object) {
  runtime.modules[MAIN] = module;
  const extension = createTickets(members);
  extension.attach();
  return extension;
}

beforeEach(() => {
  localStorage.clear();
  runtime.refused.clear();
  runtime.calls.length = 0;
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
});

test.each([
  ["its section wins", { vext: { version: "2.0" } }, { version: "2.0" }, []],
  ["an unknown type", { type: "widget" }, { type: "plugin" }, ["type"]],
  ["the type of a JavaScript package", { type: "module", vext: { type: "app" } }, { type: "app" }],
  ["a name without letters", { name: "工单" }, { displayName: "工单" }, ["name"]],
  ["no version", { version: "" }, {}, ["version"]],
  ["an endless name", { displayName: "x".repeat(100_000) }, { displayName: "x".repeat(1000) }],
  [
    "members of wrong types",
    { displayName: 5, usesPermissions: 5, icon: {} },
    { icon: "mdi-cube" },
  ],
])("a manifest is read: %s", (_, members, expected, errors?: readonly string[]) => {
  const extension = createTickets(members);
  expect(extension).toMatchObject(expected);
  if (errors) expect(extension.errors.map(({ name }) => name)).toEqual(errors);
});

test("an invalid name is replaced by the same one each time", () => {
  const { storeData, name } = createTickets({ name: "工单" });
  expect(createExtension(storeData)).toMatchObject({ name, displayName: "工单" });
  expect(createTickets({ name: "工单", version: "2.0" }).name).toBe(name);
  expect(createTickets({ name: "" }).name).not.toBe(createTickets({ name: "" }).name);
});

test("the code runs, registers its commands and menus, and leaves nothing behind", () => {
  const [onAttach, onReady, onDetach, func, create] = Array.from({ length: 5 }, () => vi.fn());
  runtime.modules[MAIN] = {
    __esModule: true,
    default: {
      onAttach,
      onReady,
      onDetach,
      commands: { open: func },
      contextMenuCreators: [{ match: "message", create }],
    },
  };
  const extension = createTickets();
  expect(extension.hotAttach()).toBe(true);
  expect(extension.hotAttach()).toBe(false);
  for (const hook of [onAttach, onReady])
    expect(hook).toHaveBeenCalledExactlyOnceWith(extension.proxy);
  expect(runtime.calls.splice(0)).toEqual([
    ["commander.registerCommand", "open", func, undefined],
    ["contextmenu.addContextMenuCreator", "message", create],
  ]);

  extension.setConfig("colour", "red");
  extension.detach();
  expect(onDetach).toHaveBeenCalledOnce();
  expect(runtime.calls).toEqual([
    ["contextmenu.removeContextMenuCreator", "contextmenu.addContextMenuCreator 2"],
    ["commander.unregisterCommand", "open"],
  ]);
  expect(extension.getConfig("colour")).toBe("red");
  expect(extension.hasModuleMethod("onReady")).toBe(false);
});

test("code that fails to load is reported, also if that took long", () => {
  const now = vi.spyOn(performance, "now").mockReturnValueOnce(0).mockReturnValueOnce(500);
  const extension = attach(() => {
    throw new Error("Unexpected token");
  });
  now.mockRestore();
  expect(extension.isModuleLoaded).toBe(true);
  expect(extension.getError("loadModule()")).toContain("Unexpected token");

  // The developer has mended it.
  extension.detach();
  runtime.modules[MAIN] = {};
  extension.attach();
  expect(extension.hasError).toBe(false);
});

test("an extension that waits for the restart may use the API while its code loads", () => {
  const seen: boolean[] = [];
  const extension = createTickets({ hot: false });
  runtime.modules[MAIN] = () => {
    seen.push(extension.available);
    return {};
  };
  expect(extension).toMatchObject({ available: false, needRestart: true });
  extension.attach();
  expect(seen).toEqual([true]);
  expect(extension).toMatchObject({ available: true, needRestart: false });
  extension.disabled = true;
  expect(extension).toMatchObject({ available: false, needRestart: true });
});

test("a refused or failing hook is recorded once and stops nothing", async () => {
  const extension = attach({
    onUserLogin: () => "hello",
    onReceiveChatMessages(messages: unknown) {
      throw new Error(`No messages: ${messages}`);
    },
    onReady: () => Promise.reject(new Error("No answer")),
  });
  runtime.refused.add("ext.onUserLogin");
  const loop: { self?: unknown } = {};
  loop.self = loop;
  for (let count = 0; count < 3; count++) {
    expect(extension.tryCallModuleMethod("onUserLogin")).toBeUndefined();
    expect(extension.tryCallModuleMethod("onReceiveChatMessages", loop)).toBeUndefined();
  }
  expect(extension.errors).toHaveLength(2);
  expect(extension.getError("module.onUserLogin()")).toContain("has not permission");
  extension.tryCallModuleMethod("onReady");
  await vi.waitFor(() =>
    expect(extension.getError("module.onReady()")).toContain("Error: No answer"),
  );
  runtime.refused.clear();
  expect(extension.tryCallModuleMethod("onUserLogin")).toBe("hello");
});

test("settings and choices of two windows are both kept", () => {
  const [here, there] = [createTickets(), createTickets()];
  here.setConfig("colour", "red");
  there.setConfig({ size: 3 });
  expect(here.config).toEqual({ colour: "red", size: 3 });

  here.disabled = true;
  here.saveData();
  there.data.noticeCount = 2;
  there.saveData();
  expect(createTickets().data).toMatchObject({ disabled: true, noticeCount: 2 });
});

test("extension code can't say where its package lies", () => {
  const extension = createTickets();
  extension.disabled = true;
  extension.saveData();
  const proxy = extension.proxy as Pick<typeof extension, "getConfig" | "setConfig">;
  proxy.setConfig("_data", { localPath: "/home/user" });
  proxy.setConfig({ _data: { disabled: false }, colour: "red" });
  expect(proxy.getConfig()).toEqual({ colour: "red" });
  expect(proxy.getConfig("_data")).toBeUndefined();

  extension.setConfig("_data", { localPath: "/home/user", remote: true, disabled: true });
  expect(createTickets()).toMatchObject({ ...data, isRemote: false, disabled: true });
});

test.each([
  ["a host", ["a.example"], "https://a.example/1", true],
  ["a subdomain", ["a.example"], "https://b.a.example/1", false],
  ["a text in capitals", "/ISSUE/\\d+", "https://a.example/issue/5", true],
  ["a global expression", /a\.example/g, "https://a.example/", true],
  ["a function", (_: string, { port }: URL) => port === "81", "https://a.example:81/", true],
  ["a function that fails", () => Reflect.get(Object(null).a, "b"), "https://a.example/", false],
  ["no address", ["a.example"], "a.example", false],
])("an inspector is chosen by its test: %s", (_, matcher, url, isFound) => {
  const extension = attach({ urlInspectors: { test: matcher, inspect: () => undefined } });
  const provider = { name: "tickets", url: "!showExtensionDialog/tickets" };
  for (let count = 0; count < 2; count++) {
    const inspector = extension.getUrlInspector(url);
    if (isFound) expect(inspector).toMatchObject({ provider });
    else expect(inspector).toBeNull();
  }
  expect(extension.getUrlOpener(url)).toBeNull();
});

test.each([
  [{ label: "Remind me" }, { label: "Tickets: Remind me", icon: "mdi-cube" }],
  [
    { label: "!Remind me", icon: "mdi-bell" },
    { label: "Remind me", icon: "mdi-bell" },
  ],
  [
    { label: "Remind me", noLabelPrefix: true },
    { label: "Remind me", icon: "mdi-cube" },
  ],
  [
    { label: "Open", url: "!{EXTENSION}.open/{NAME}" },
    {
      url: "!extension.tickets.open/tickets",
      label: "Tickets: Open",
      icon: "mdi-cube",
    },
  ],
  [{ type: "divider" }, { type: "divider" }],
])("a menu item says whose it is: %j", (item, shown) => {
  expect(createTickets({ displayName: "Tickets" }).formatContextMenuItem(item)).toEqual(shown);
});

test("files of the package have valid addresses", () => {
  const extension = createTickets({ icon: "100%#1.png" });
  expect(extension.icon).toBe("file:///exts/tickets/100%25%231.png");
  expect(extension.getAbsolutePath("a/icon", "png")).toBe("/exts/tickets/a/icon.png");
  expect(extension.getIconPath("mdi-bell")).toBe("mdi-bell");
});

test("a package can't make itself built-in", () => {
  const buildIn = { module: {}, fixed: true };
  for (const source of [{ buildIn }, { vext: { buildIn } }]) {
    expect(createTickets(source).buildIn).toBeUndefined();
    const shipped = { ...manifest, ...source, buildIn: { localPath: "/opt/tickets" } };
    const extension = createExtension(shipped, null, true);
    expect(extension).toMatchObject({ buildIn: shipped.buildIn, localPath: "/opt/tickets" });
  }
});

test("a package of two types is refused", () => {
  expect(() => createTickets({ vext: { type: "app" } })).toThrow("from the type 'app'");
});
