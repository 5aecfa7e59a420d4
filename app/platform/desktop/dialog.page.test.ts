import { expect, test, vi } from "vitest";
import { bridge } from "@/platform/testing/bridge";

const { platform } = await import("@/platform");

test.each([
  ["Plan (2) – 计划.pdf", "Plan (2) – 计划.pdf"],
  ["Plan%202026.pdf", "Plan%202026.pdf"],
  ["../../.bashrc", ".bashrc"],
  ["con\0\n.html", "con%00%0A.html"],
  ["holiday\u202egnp.exe", "holiday%202Egnp.exe"],
])("the file name %j is offered as %s", async (filename, name) => {
  const showSaveDialog = vi.fn().mockResolvedValue({ canceled: true });
  Object.assign(bridge.shellAPI, { showSaveDialog });
  await platform.call("dialog.showSaveDialog", { filename });
  const [{ defaultPath }] = showSaveDialog.mock.calls[0] ?? [];
  expect(defaultPath.split("/").at(-1)).toBe(name);
});
