import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createUser, emitUserAutoLoginEvent, setCurrentUser } from "@/core/profile";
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
