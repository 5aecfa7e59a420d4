import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { executeCommandWithContext } from "@/core/commander";
import "@/core/commander/extension-commands";
import { createUser, setCurrentUser } from "@/core/profile";
import { files } from "@/platform/testing/bridge";
import { createExtension } from "./extension";
import { registerExtensionAPI } from "./extension-api";
import { connectExtsRuntime } from "./exts-runtime";
import { callExtensionAPI, checkExtensionAPIPermission, evalCodeFromFile } from "./vext";

for (const name of ["error", "warn", "log"] as const) vi.spyOn(console, name).mockReturnValue();

registerExtensionAPI({ name: "ext.getExtension@L0", func: () => undefined });

/** Runs a package's code with its real record, permissions and commands. */
function attach(code: string) {
  files.set("/vexts/tickets/main.js", new TextEncoder().encode(code));
  const manifest = { name: "tickets", type: "plugin", version: "1.0", main: "main.js" };
  const tickets = createExtension(
    { ...manifest, usesPermissions: "commander.registerCommand" },
    { localPath: "/vexts/tickets" },
  );
  connectExtsRuntime({
    registerExtensionAPI,
    checkExtensionAPIPermission,
    callExtensionAPI,
    evalCodeFromFile,
    exts: { getExt: (name) => (name === "tickets" ? tickets : undefined) },
  });
  tickets.attach();
  return tickets;
}

test("a package's code registers its commands while it loads, if the user's level allows it", async () => {
  const user = setCurrentUser(createUser({ server: "https://a.b", account: "mia" }));
  const code = "exports.commands = { greet: (context, name) => 'Hello ' + name };";
  user.permissions = ["@L4"];
  expect(attach(code).errors.map(({ name }) => name)).toEqual([
    "callExtensionAPI('commander.registerCommand')",
  ]);
  user.permissions = ["@L5"];
  expect(attach(code).errors).toEqual([]);
  expect(await executeCommandWithContext("extension.tickets.greet", null, "Mia")).toBe("Hello Mia");
});

test("the record of a package with a broken line names file and line", () => {
  expect(attach("\nlet x = ;").getError("loadModule()")).toContain("/vexts/tickets/main.js:2");
});
