import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import { showHotkeySettingDialog } from ".";

lang.change("zh-cn", zhCN);

test.each<[string, string, "confirm" | "cancel", string[]]>([
  ["new keys", "{Control>}{Shift>}k{/Shift}{/Control}", "confirm", ["Shift+Ctrl+K"]],
  ["cancelled", "{Control>}k{/Control}", "cancel", []],
  ["removed with Backspace", "{Backspace}", "confirm", [""]],
  ["only a modifier key", "{Shift}", "confirm", [""]],
  ["unchanged", "{Control>}{Alt>}z{/Alt}{/Control}", "confirm", []],
])("a shortcut is returned after it was confirmed: %s", async (_, keys, answer, expected) => {
  const change = vi.fn();
  showHotkeySettingDialog("Hotkey", "Ctrl+Alt+Z", change);
  const dialog = page.getByRole("dialog");
  await dialog.getByLabelText("Hotkey", { exact: true }).last().click();
  await userEvent.keyboard(keys);
  await dialog.getByText(zhCN[`common.${answer}`]).click();
  await expect.poll(() => dialog.elements()).toEqual([]);
  expect(change.mock.calls.flat()).toEqual(expected);
});

test("Enter confirms the keys instead of replacing them", async () => {
  const change = vi.fn();
  showHotkeySettingDialog("Hotkey", "Ctrl+Alt+Z", change);
  const dialog = page.getByRole("dialog");
  await dialog.getByLabelText("Hotkey", { exact: true }).last().click();
  await expect.element(dialog).toHaveClass("in");
  await userEvent.keyboard("{Control>}k{/Control}{Enter}");
  await expect.poll(() => dialog.elements()).toEqual([]);
  expect(change.mock.calls).toEqual([["Ctrl+K"]]);
});
