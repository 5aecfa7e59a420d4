/*
 * Switches extensions on and off and reloads developers' packages, and checks which code runs in
 * which order. The test runtime takes a package's code from `modules` by the path of its main
 * file, and the hooks made by `createModule` write to the shared list `calls`. Starting can finish
 * after the manager's function has returned, so tests wait with `untilCalled` where a start is
 * pending. `beforeEach` doesn't unregister extensions, so the tests use names of their own.
 */
import "@/platform/testing/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { createExtension } from "@/exts/extension";
import { getExtensionAPI } from "@/exts/extension-api";
import { saveInstalledExtension } from "@/exts/extensions-db";
import { getExt, initExtensions, triggerExtensionChange } from "@/exts/exts";
import { registerExtensionAPIs } from "@/exts/register-extension-api";
import { connectTestRuntime } from "@/exts/testing/runtime";
import { files } from "@/platform/testing/bridge";
import { reloadDevExtension, setExtensionDisabled, setExtensionEnabled } from ".";

const { modules } = connectTestRuntime();
initExtensions();

const write = (path: string, content: unknown) =>
  files.set(path, new TextEncoder().encode(JSON.stringify(content)));

/** Names of the hooks in the order of their calls. */
let calls: string[] = [];
/**
 * The hooks look up `calls` when they run, so they write to the new list that `beforeEach`
 * creates.
 */
const createModule = (version: string) => ({
  onReady: () => calls.push(`${version} runs`),
  onDetach: () => calls.push(`${version} stops`),
});

/**
 * Compares the whole list, so a hook that runs twice or in the wrong order fails the test, too.
 */
const untilCalled = (...expected: readonly string[]) =>
  vi.waitFor(() => expect(calls).toEqual(expected));

beforeEach(() => {
  calls = [];
  localStorage.clear();
  for (const method of ["error", "warn"] as const) {
    vi.spyOn(console, method).mockImplementation(() => undefined);
  }
});

test("a package of the server is switched on and off for all clients of the account", async () => {
  const { config } = setCurrentUser(createUser({ server: "https://a.b", account: "mia" }));
  const share = vi.spyOn(config, "addExtStateToConfig");
  modules["/exts/map/main.js"] = createModule("1");
  // It isn't `hot`, and off until somebody switches it on.
  const map = createExtension(
    { name: "map", version: "1", main: "main.js", optional: "1", enable: "0" },
    { localPath: "/exts/map", remote: true, remoteLoaded: true },
  );
  // Registers the record, because the manager looks up the one in use by its name.
  triggerExtensionChange(map, "add");
  setExtensionEnabled(map);
  expect(map).toMatchObject({ available: true, needRestart: false });
  await untilCalled("1 runs");
  setExtensionDisabled(map);
  expect(calls).toEqual(["1 runs", "1 stops"]);
  // The stored value means "disabled", so true stands for switched off.
  expect(config.extsState).toEqual({ map: true });
  // Its code has already been loaded once and isn't `hot`, so it can't run again before a restart.
  // The choice is still shared, which sets the state to false.
  setExtensionEnabled(map);
  expect(map).toMatchObject({ available: false, needRestart: true });

  // Another client has switched it off.
  config.addExtStateToConfig({ name: "map", disabled: true });
  // Forgets the calls so far, including the one that has just played the other client.
  share.mockClear();
  // The settings already say true for `map`, so writing the same state back is skipped.
  setExtensionDisabled(map, true, true);
  expect(share).not.toHaveBeenCalled();
});

test("a package that is switched on finds what it uses of the client", async () => {
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).permissions = ["@L5"];
  registerExtensionAPIs();
  const found: unknown[] = [];
  // The function runs while the package's code is loading, so it records whether the API is there
  // at that moment, not some time later.
  modules["/exts/paint/main.js"] = () => {
    found.push(getExtensionAPI("utils.color")?.data);
    return {};
  };
  const manifest = { name: "paint", version: "1", main: "main.js", usesPermissions: ["utils"] };
  // Starts out disabled, so that enabling it is a real change of state.
  const paint = createExtension(
    { ...manifest, hot: true },
    { localPath: "/exts/paint", disabled: true },
  );
  triggerExtensionChange(paint, "add");
  setExtensionEnabled(paint);
  await vi.waitFor(() => expect(found).toHaveLength(1));
  expect(found[0]).toHaveProperty("hexToRgb");
});

/** Installs a developer's package in place. */
async function develop(name: string, members: object = {}) {
  const localPath = `/home/dev/${name}`;
  const manifest = { name, type: "plugin", version: "1", main: "main.js", hot: true, ...members };
  modules[`${localPath}/main.js`] = createModule("1");
  const extension = createExtension(manifest, { localPath, isDev: true });
  // The record must be saved before it starts, so that a later reload finds it under its name.
  await saveInstalledExtension(extension);
  extension.hotAttach();
  return { extension, manifest, path: `${localPath}/package.json` };
}

test("a developer's package is read again, also under a new name", async () => {
  const { extension, manifest, path } = await develop("crm");
  // Stands for edited code: the path stays the same, but the next load gets the hooks of version
  // 2.
  modules["/home/dev/crm/main.js"] = createModule("2");
  write(path, { ...manifest, version: "2" });
  const second = reloadDevExtension(extension);
  // The new record is in the registry as soon as the function returns, while its start may still
  // be pending.
  expect(getExt("crm")).toBe(second);
  await untilCalled("1 runs", "1 stops", "2 runs");

  write(path, { ...manifest, name: "customers" });
  // The result can be false, which the types require to be ruled out.
  if (second) reloadDevExtension(second);
  // Only the name in the manifest changes. The folder and its code stay, so version 2 stops under
  // the old name and runs again under the new one.
  await untilCalled("1 runs", "1 stops", "2 runs", "2 stops", "2 runs");
  expect(getExt("crm")).toBeUndefined();
  expect(getExt("customers")).toMatchObject({ isDev: true, isModuleLoaded: true });
});

test("a package that can't be read again goes on, and says why", async () => {
  const { extension, manifest, path } = await develop("plan");
  await develop("taken");
  // The comma before the closing brace isn't valid JSON, so reading fails before the running code
  // is touched.
  files.set(path, new TextEncoder().encode('{ "name": "plan", }'));
  expect(reloadDevExtension(extension)).toBe(false);
  expect(extension.getError("package.json")).toContain("JSON");
  // This manifest can be read, but its new name belongs to the other package, so the reload is
  // refused.
  write(path, { ...manifest, name: "taken" });
  expect(reloadDevExtension(extension)).toBe(false);
  expect(extension.getError("package.json")).toContain('named "taken"');
  // One start for each of the two packages, and no stop: a failed reload doesn't interrupt the old
  // code.
  expect(calls).toEqual(["1 runs", "1 runs"]);
  expect(getExt("plan")).toBe(extension);
});

test("code that can't be stopped starts once, and its next version with the next start", async () => {
  const { extension, manifest, path } = await develop("rota", { hot: false });
  expect(calls).toEqual(["1 runs"]);
  write(path, manifest);
  // The old code is told to stop, but the new record only waits for a restart, so no second "1
  // runs" follows.
  expect(reloadDevExtension(extension)).toMatchObject({ needRestart: true });
  expect(calls).toEqual(["1 runs", "1 stops"]);
});
