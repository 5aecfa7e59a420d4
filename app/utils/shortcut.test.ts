import { afterEach, expect, test } from "vitest";
import {
  formatKeyDecoration,
  getKeyDecoration,
  isOnlyModifyKeys,
  type KeyNaming,
  setKeyNaming,
  toAccelerator,
} from "./shortcut";

afterEach(() => setKeyNaming("other"));

const released = { shiftKey: false, ctrlKey: false, altKey: false, metaKey: false };

test.each<[KeyNaming, number, string, Partial<typeof released>, string]>([
  ["windows", 65, "a", { ctrlKey: true }, "Ctrl+A"],
  ["osx", 83, "s", { metaKey: true, shiftKey: true }, "Shift+Command+S"],
  ["other", 17, "Control", { ctrlKey: true }, "Ctrl"],
  ["windows", 91, "Meta", { metaKey: true }, "Windows"],
  ["other", 101, "5", {}, "5"],
  ["other", 116, "F5", {}, "F5"],
  ["other", 186, ";", { altKey: true }, "Alt+;"],
  ["other", 124, "F13", {}, "F13"],
  ["other", 229, "Process", { altKey: true }, "Alt"],
])(
  "the shortcut on %s for the key %i (%s) with %j",
  (system, keyCode, key, modifiers, expected) => {
    setKeyNaming(system);
    expect(getKeyDecoration({ ...released, ...modifiers, keyCode, key })).toBe(expected);
  },
);

test.each<[KeyNaming, string]>([
  ["other", "Alt+Meta+X"],
  ["osx", "Option+Command+X"],
  ["windows", "Alt+Windows+X"],
])("the names of modifiers on %s", (system, expected) => {
  setKeyNaming(system);
  expect(formatKeyDecoration("Alt+Command+X")).toBe(expected);
});

test.each<[KeyNaming, string, string]>([
  ["windows", "Windows+Shift+Del", "Super+Shift+Delete"],
  ["windows", "Command+A", "Super+A"],
  ["osx", "Alt+Command+A", "Option+Command+A"],
  ["other", "Ctrl++", "Ctrl+Plus"],
])("on %s, %s is registered as %s", (system, hotkey, accelerator) => {
  setKeyNaming(system);
  expect(toAccelerator(hotkey)).toBe(accelerator);
});

test("modifiers alone aren't shortcuts", () => {
  expect(["Ctrl+Shift", "Ctrl+A", "", undefined].map(isOnlyModifyKeys)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
