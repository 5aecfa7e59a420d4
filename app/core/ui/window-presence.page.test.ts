import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import {
  createUser,
  emitUserAutoLoginEvent,
  emitUserLoginEvent,
  setCurrentUser,
} from "@/core/profile";
import platform from "@/platform";
import { startWindowPresence } from "./window-presence";

vi.spyOn(console, "log").mockReturnValue();
startWindowPresence();

test.each([
  ["stays hidden, as configured", "success", false, "putWindowAway"],
  ["visible behind other windows", "success", true, null],
  ["hidden, but the login has failed", "fail", false, "showAndFocusWindow"],
] as const)("the window after the start: %s", async (_, result, isVisible, done) => {
  const actions = { putWindowAway: vi.fn(), showAndFocusWindow: vi.fn() };
  for (const action of Object.values(actions)) action.mockResolvedValue(undefined);
  Object.assign(platform.modules.ui, {
    ...actions,
    isFirstMainWindow: () => true,
    isWindowOpenAndFocus: () => false,
    isWindowVisible: () => isVisible,
  });
  const user = setCurrentUser(createUser({ server: "a.b", account: "mai" }));
  user.config.hideWindowOnOpenAtLogin = true;
  emitUserAutoLoginEvent(result);
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 500 }));
  const called = Object.entries(actions).flatMap(([name, { mock }]) => mock.calls.map(() => name));
  expect(called).toEqual([done].filter(Boolean));
});

test("a hotkey that is false in the settings is none, and the others work", () => {
  const register = vi.spyOn(platform.modules.shortcut, "registerGlobalShortcut");
  const user = setCurrentUser(createUser({ server: "a.b", account: "mai" }));
  user.status = "online";
  user.config.set({ "shortcut.captureScreen": false });
  emitUserLoginEvent("login", user, null, false);
  const hotkeys = register.mock.calls.map(([name, hotkey]) => [name, hotkey]);
  expect(hotkeys).toEqual([
    ["captureScreenHotkey", ""],
    ["focusWindowHotkey", "Ctrl+Alt+X"],
  ]);
});
