import { expect, test, vi } from "vitest";
import { executeCommandLine, getCommand } from "@/core/commander";
import { createUser, setCurrentUser } from "@/core/profile";
import { files } from "@/platform/testing/bridge";
import "@/core/commander/extension-commands";
import { createExtension } from "./extension";
import { registerExtensionAPI } from "./extension-api";
import { exts, triggerExtensionChange } from "./exts";
import { connectExtsRuntime } from "./exts-runtime";
import { callExtensionAPI, checkExtensionAPIPermission, evalCodeFromFile } from "./vext";

connectExtsRuntime({
  registerExtensionAPI,
  checkExtensionAPIPermission,
  callExtensionAPI,
  evalCodeFromFile,
  exts,
});
registerExtensionAPI({ name: "ext.onAttach@L0", type: "host" });

const code = `
  let greeting = "Hello";
  exports.onAttach = (extension) => { greeting += " from " + extension.displayName; };
  exports.commands = { greet: (context, name) => greeting + ", " + name };
`;
const manifest = {
  type: "plugin",
  version: "1.0",
  main: "main.js",
  displayName: "Greeter",
  usesPermissions: "commander.registerCommand",
};

/** Adds a package to the registry and starts it. */
function start(name: string, isShipped: boolean, main = code) {
  const localPath = `/exts/${name}`;
  files.set(`${localPath}/main.js`, new TextEncoder().encode(main));
  const whole = { ...manifest, name, buildIn: { localPath } };
  const extension = createExtension(whole, { localPath }, isShipped);
  triggerExtensionChange(extension, "add");
  extension.attach();
  return extension;
}

test("the code of a package runs, and its commands work until it stops", async () => {
  const extension = start("greeter", true);
  expect(extension.errors).toEqual([]);
  expect(await executeCommandLine("extension.greeter.greet/Mia")).toBe("Hello from Greeter, Mia");
  extension.detach();
  expect(getCommand("extension.greeter.greet")).toBeUndefined();
});

test("code without permission registers nothing, and its record says why", () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const extension = start("stranger", false);
  expect(extension.isModuleLoaded).toBe(true);
  expect(getCommand("extension.stranger.greet")).toBeUndefined();
  expect(extension.getError("callExtensionAPI('commander.registerCommand')")).toContain(
    "has not permission",
  );
});

test("code of an installed package registers its commands while it loads, with the user's rights", () => {
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).permissions = ["@L5"];
  expect(start("guest", false).errors).toEqual([]);
  expect(getCommand("extension.guest.greet")).toBeDefined();
});

test("the record of a package with a broken line names file and line", () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const extension = start("broken", true, "\nlet x = ;");
  expect(extension.getError("loadModule()")).toContain("/exts/broken/main.js:2");
});
