import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";

const folder = "/opt/tavrix/build-in";
const shipped = [
  { name: "wiki", type: "app", buildIn: { module: {} } },
  "rota",
  "missing",
  { name: "broken", type: "app", vext: { type: "theme" } },
];
const rota = { name: "rota", type: "plugin", main: "rota.js" };

const stored = new Map<string, string>();
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
});
const services: Record<string, (path: string) => unknown> = {
  "buildIn.buildInPath": () => folder,
  "buildIn.getBuildInExtensions": () => shipped,
  "fs.readJson": (path) => (path === `${folder}/rota/package.json` ? rota : null),
  "language.loadLangData": (name) => ({ "exts.home.label": `Apps (${name})` }),
};
vi.stubGlobal("$platform", {
  has: () => false,
  call: (path: string, argument: string) => services[path]?.(argument),
});

const STORE_KEY = "EXTENSIONS::database";
const entry = (name: string, installTime: number, pkg: object = {}) => ({
  data: { installTime, localPath: `/exts/${name}` },
  pkg: { name, type: "app", version: "1", ...pkg },
});

/** Starts a new window with the given installed extensions. */
async function open(entries: readonly unknown[], isAllowed = true) {
  localStorage.setItem(STORE_KEY, JSON.stringify(entries));
  vi.resetModules();
  const { default: config } = await import("@/config");
  config.system["localExtensions.enabled"] = isAllowed;
  const registry = await import("./exts");
  const { createExtension } = await import("./extension");
  const store = await import("./extensions-db");
  const { readShippedPackages } = await import("./build-in");
  registry.initExtensions(await readShippedPackages());
  return { ...registry, ...store, createExtension };
}

const namesOf = (extensions: readonly { readonly name: string }[]) =>
  extensions.map(({ name }) => name);
const storedNames = () =>
  JSON.parse(localStorage.getItem(STORE_KEY) ?? "[]").map(
    ({ pkg }: ReturnType<typeof entry>) => pkg.name,
  );

beforeEach(() => {
  stored.clear();
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});
afterEach(() => vi.useRealTimers());

const builtIn = ["rota", "wiki", "api", "files", "group", "themes", "extensions", "home"];

test("the registry has built-in and installed extensions, without unreadable ones", async () => {
  const broken = entry("two-types", 3, { vext: { type: "theme" } });
  const { exts } = await open([entry("crm", 10), broken, null, entry("map", 20)]);
  expect(namesOf(exts.exts)).toEqual(["map", "crm", ...builtIn]);
  expect(exts.defaultApp?.name).toBe("home");
  expect(exts.getExt("wiki")?.buildIn).toEqual({ localPath: `${folder}/wiki` });
  expect(exts.getExt("rota")?.mainFile).toBe(`${folder}/rota/rota.js`);
  expect(namesOf(exts.plugins)).toEqual(["rota"]);
  expect(namesOf(exts.search("#app cr"))).toEqual([
    "crm",
    ...namesOf(exts.apps).filter((it) => it !== "crm"),
  ]);
  expect(exts.search("  ")).toEqual([]);
});

test("a package can't take the place of the apps that lead to all others", async () => {
  const { exts, removeInstalledExtensionByName, createExtension } = await open([entry("home", 10)]);
  expect(exts.defaultApp?.buildIn).toBeTruthy();
  const refused = exts.apps.at(-1);
  expect(refused?.offReason).toBe("EXT_NAME_RESERVED");
  expect(refused?.attach()).toBe(false);
  await removeInstalledExtensionByName(refused?.name ?? "");
  expect(storedNames()).toEqual([]);
  expect(namesOf(exts.exts)).toEqual(builtIn);

  const fromServer = createExtension({ name: "extensions", type: "app" }, { remote: true });
  expect(fromServer.name).not.toBe("extensions");
  expect(fromServer.disabled).toBe(true);
});

test("a client without local extensions keeps them for later", async () => {
  const { exts } = await open([entry("crm", 10)], false);
  expect(namesOf(exts.exts)).toEqual(builtIn);
  expect(storedNames()).toEqual(["crm"]);
});

test("a name stands for one extension, and uninstalling brings the built-in one back", async () => {
  const { exts, removeInstalledExtensionByName } = await open([entry("files", 10)]);
  expect(exts.exts.filter(({ name }) => name === "files")).toHaveLength(1);
  expect(exts.getExt("files")?.buildIn).toBeUndefined();
  await removeInstalledExtensionByName("files");
  expect(exts.getExt("files")?.buildIn).toBeDefined();
  await expect(removeInstalledExtensionByName("files")).rejects.toThrow("EXT_NOT_FOUND");
});

test("built-in names follow the language, and replaced extensions stay away", async () => {
  const { exts } = await open([entry("files", 10)]);
  const { loadLanguage } = await import("@/core/lang");
  await loadLanguage("en");
  expect(exts.getExt("home")?.displayName).toBe("Apps (en)");
  expect(exts.getExt("wiki")?.displayName).toBe("wiki");
  expect(exts.getExt("files")?.buildIn).toBeUndefined();
});

test("an extension from the server covers an installed one until it is withdrawn", async () => {
  const { exts, triggerExtensionChange, createExtension } = await open([entry("crm", 10)]);
  const [installed] = exts.apps;
  const remote = createExtension(entry("crm", 0).pkg, { remote: true });
  triggerExtensionChange(remote, "upsert");
  expect(exts.getExt("crm")).toBe(remote);
  triggerExtensionChange(remote, "remove");
  expect(exts.getExt("crm")).toBe(installed);
});

test("an update keeps the user's choices; without consent, the name is taken", async () => {
  const { exts, createExtension, saveInstalledExtension, saveExtensionData } = await open([
    entry("crm", 10),
  ]);
  const installed = exts.getExt("crm");
  if (!installed) throw new Error("The extension is missing.");
  installed.disabled = true;
  saveExtensionData(installed);
  const next = createExtension({ ...installed.pkg, version: "2" }, { localPath: "/exts/new" });
  await expect(saveInstalledExtension(next)).rejects.toThrow("EXT_NAME_ALREADY_INSTALLED");
  await saveInstalledExtension(next, true);
  expect(exts.getExt("crm")).toBe(next);
  const { exts: later } = await open(JSON.parse(localStorage.getItem(STORE_KEY) ?? ""));
  const after = later.getExt("crm");
  expect(after).toMatchObject({ version: "2", disabled: true, localPath: "/exts/new" });
  expect(after?.installTime).toBe(10);
  expect(after?.updateTime).toBe(next.updateTime);
});

test("an extension that can't be stored isn't installed", async () => {
  const { exts, createExtension, saveInstalledExtension } = await open([]);
  const write = vi.spyOn(stored, "set").mockImplementation((key) => {
    if (key === STORE_KEY) throw new Error("The storage is full.");
    return stored;
  });
  const crm = createExtension(entry("crm", 0).pkg);
  await expect(saveInstalledExtension(crm)).rejects.toThrow("full");
  expect(exts.getExt("crm")).toBeUndefined();
  write.mockRestore();
  await saveInstalledExtension(crm);
  expect(exts.getExt("crm")).toBe(crm);
});

test("windows keep what the others have installed", async () => {
  const here = await open([entry("crm", 10)]);
  const there = await open([entry("crm", 10)]);
  await here.saveInstalledExtension(here.createExtension(entry("map", 20).pkg));
  const map = there.createExtension(entry("map", 20).pkg);
  await expect(there.saveInstalledExtension(map)).rejects.toThrow("EXT_NAME_ALREADY_INSTALLED");
  await there.saveInstalledExtension(there.createExtension(entry("plan", 30).pkg));
  await here.removeInstalledExtensionByName("crm");
  there.saveExtensionsToStore();
  expect(storedNames()).toEqual(["map", "plan"]);
});

test("changes shortly after each other are announced once", async () => {
  const { exts, triggerExtensionChange, createExtension } = await open([]);
  vi.useFakeTimers();
  const listener = vi.fn();
  exts.onExtensionChange(listener);
  const [crm, map] = ["crm", "map"].map((name) => createExtension(entry(name, 0).pkg));
  if (!crm || !map) throw new Error("No extensions.");
  triggerExtensionChange(crm, "add");
  vi.advanceTimersByTime(5);
  triggerExtensionChange([map, crm]);
  vi.advanceTimersByTime(5);
  triggerExtensionChange(crm, "remove");
  vi.advanceTimersByTime(9);
  expect(listener).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  const changes = { add: new Set([crm]), update: new Set([map, crm]), remove: new Set([crm]) };
  expect(listener).toHaveBeenCalledExactlyOnceWith([crm, map], changes);
  expect(exts.getExt("crm")).toBeUndefined();
  expect(exts.getExt("map")).toBe(map);
});
