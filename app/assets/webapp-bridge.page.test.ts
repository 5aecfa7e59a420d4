/*
 * Stands in for Electron's bridge with a direct call, so that importing the module replaces the
 * dialogs of the test's own window, where they can be called and compared.
 */
import { expect, test, vi } from "vitest";

vi.mock("electron", () => ({
  contextBridge: { executeInMainWorld: ({ func }: Electron.ExecutionScript) => func() },
}));

test("dialogs of a web page are sent as addresses to the surrounding view or refused", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  await import("./webapp-bridge");
  window.alert("a b/中");
  expect(open).toHaveBeenCalledWith("krt://webview/alert/a%20b%2F%E4%B8%AD", "_blank");
  expect([window.confirm("?"), window.prompt("?")]).toEqual([undefined, undefined]);
  expect(open).toHaveBeenCalledOnce();
});
