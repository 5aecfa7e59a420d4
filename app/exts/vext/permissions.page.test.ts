/*
 * Checks which API names an extension may check, call and load, by running the real permission
 * code against a small registry with one entry or more at several levels. Each test logs a user
 * in, adds an extension and then asks about a name. The registry, the current user and the config
 * are shared by the whole file; only the installation's list is reset between tests, so the order
 * of the tests matters.
 */
import "@/platform/testing/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import config from "@/config";
import { createUser, setCurrentUser } from "@/core/profile";
import { registerExtensionAPI } from "@/exts/extension-api";
import { connectTestExtensions } from "@/exts/testing/connect";
import { callExtensionAPI, checkExtensionAPIPermission, extensionRequire } from ".";

for (const name of ["log", "warn", "collapse"] as const) vi.spyOn(console, name).mockReturnValue();

const addExtension = connectTestExtensions();

registerExtensionAPI([
  { name: "ext.getExtension@L0", func: returnCaller },
  { name: "members.getMember@L3", func: (id: number) => `member ${id}` },
  { name: "im.getChat@L3", func: (id = "none") => `chat ${id}`, moduleName: "chat" },
  { name: "im.sendTextMessage@L4", func: () => "sent" },
  { name: "commander.executeCommand@L6", func: () => undefined },
  { name: "commander.executeCommand.quit@L6", type: "host" },
  { name: "nodeModules.ui@L6", data: { Button: "button" } },
  { name: "platform@L7", data: "desktop" },
]);

/**
 * Hands back its `this`, which lets a test see what object an API function is called on.
 */
function returnCaller(this: unknown): unknown {
  return this;
}

/**
 * Creates a fresh user on each call and replaces the previous one. Without arguments the user's
 * list is empty, which still leaves the names of level 0.
 */
function logIn(...permissions: readonly string[]): void {
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).permissions = permissions;
}

// Null lets the installation allow everything, so a list set by one row of the table can't limit
// the next test.
beforeEach(() => {
  config.system.permissions = null;
});

// Has to stay the first test, because nothing here logs the user out again. The later logins also
// show that rights computed for one user aren't kept for the next.
test("nobody has rights before the login", () => {
  addExtension("early", { usesPermissions: ["@L7"] });
  expect(checkExtensionAPIPermission("early", "ext.getExtension")).toBe(false);
  logIn("@L3");
  expect(checkExtensionAPIPermission("early", "im.getChat")).toBe(true);
  logIn("@L0");
  expect(checkExtensionAPIPermission("early", "im.getChat")).toBe(false);
});

const all = ["@L7"];
const quit = "commander.executeCommand.quit";

// The columns are the lists of the package, the user and the installation, then the name and the
// expected answer. "commander.executeCommand.later" isn't registered, but its parent
// "commander.executeCommand" is granted. The same parent would grant `quit` as well, so the last
// three rows pass only because an exclusion in any one list beats the parent.
test.each<[string, string[], string[], string[] | null, string, boolean]>([
  ["requested and allowed", ["im"], ["@L3"], null, "im.getChat", true],
  ["not requested", ["im"], all, null, "members.getMember", false],
  ["above the user's level", ["im"], ["@L3"], null, "im.sendTextMessage", false],
  ["not allowed by the installation", ["im"], all, ["members"], "im.getChat", false],
  ["for everybody", [], [], null, "ext.getExtension", true],
  ["below a granted name", all, all, null, "commander.executeCommand.later", true],
  ["excluded by the package", [...all, `-${quit}`], all, null, quit, false],
  ["excluded by the server", all, [...all, `-${quit}`], null, quit, false],
  ["excluded by the installation", all, all, [...all, `-${quit}`], quit, false],
])("a name %s", (_, usesPermissions, user, system, api, isAllowed) => {
  logIn(...user);
  config.system.permissions = system;
  addExtension("tickets", { usesPermissions });
  expect(checkExtensionAPIPermission("tickets", api)).toBe(isAllowed);
});

test.each<[string, string, object, boolean]>([
  ["a built-in extension", "home", { buildIn: {} }, true],
  ["a disabled one", "home", { buildIn: {}, available: false }, false],
  ["the server's screenshot helper", "snapshot", { isRemote: true }, true],
  ["a package that only has its name", "snapshot", {}, false],
])("%s and the desktop", (_, name, facts, isAllowed) => {
  logIn("@L3");
  addExtension(name, facts);
  expect(checkExtensionAPIPermission(name, "platform")).toBe(isAllowed);
});

// Neither the login nor the extension changes between the two checks. The new entry changes the
// registry's count, which makes the expanded lists and the rights derived from them be computed
// again.
test("an operation that is registered later belongs to its level at once", () => {
  logIn("@L4");
  addExtension("tickets", { usesPermissions: ["im"] });
  expect(checkExtensionAPIPermission("tickets", "im.later")).toBe(false);
  registerExtensionAPI({ name: "im.later@L4" });
  expect(checkExtensionAPIPermission("tickets", "im.later")).toBe(true);
});

test("calls run as the extension; refused ones throw and are recorded", () => {
  logIn("@L3");
  const proxy = {};
  const errors = addExtension("tickets", { proxy, usesPermissions: ["im"] });
  expect(callExtensionAPI("tickets", "ext.getExtension")).toBe(proxy);
  expect(callExtensionAPI("tickets", "im.getChat", 7)).toBe("chat 7");
  expect(() => callExtensionAPI("missing", "im.getChat")).toThrow('"missing" not found');
  for (const [api, message] of [
    ["im.nothing", "Cannot found api"],
    [quit, "is system hosting"],
    ["platform", "has not permission"],
  ] as const) {
    expect(() => callExtensionAPI("tickets", api)).toThrow(message);
    // `pop` also removes the record, so each round sees its own refusal and not one left by the
    // round before.
    expect(errors.pop()).toBe(`callExtensionAPI('${api}')`);
  }
});

test("modules are found by name or path, and unknown ones are undefined", () => {
  logIn("@L6");
  addExtension("tickets", { usesPermissions: ["@L6"] });
  const load = (name: string) => extensionRequire("tickets", name);
  // A function entry is called without arguments when it is loaded, hence "none" from the default
  // of `id`. Path segments after a data entry pick a property of it, as "Button" does.
  expect(["chat", "vext/im/getChat", "vext/nodeModules/ui/Button"].map(load)).toEqual([
    "chat none",
    "chat none",
    "button",
  ]);
  expect(load("vext/nodeModules")).toHaveProperty("ui", { Button: "button" });
  expect(["left-pad", "vext/nothing/here", "vext/im/nothing"].map(load)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  // A registered name without permission throws, while the unknown names above give undefined.
  expect(() => load("vext/platform")).toThrow("has not permission");
  expect(load("vext/*")).toBe(load("vext"));
  expect(() => extensionRequire("missing", "chat")).toThrow('Cannot get extension "missing"');
});
