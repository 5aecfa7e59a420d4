/*
 * Checks what logging out shows to the user, with mocks put into the platform's modules for the
 * tray icon and the window. The second test drives the logout from inside a pending request, so
 * that the reply reaches a session that has already ended.
 */
import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { lang } from "@/core/lang";
import { startNotice } from "@/core/notice";
import { createUser, setCurrentUser } from "@/core/profile";
import platform from "@/platform";
import { logout, reconnect } from ".";

for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
startNotice();
lang.change("en", { "app.title": "Tavrix", "member.status.disconnect": "Disconnected" });

test.each([
  ["who has logged out themselves", false, ["Tavrix"]],
  ["whose connection was lost for good", true, ["Tavrix", false, "Disconnected"]],
])("the tray icon after the logout of a user %s", async (_, showDisconnected, shown) => {
  const updateTrayIcon = vi.fn();
  const showAndFocusWindow = vi.fn();
  Object.assign(platform.modules, { notify: { updateTrayIcon }, ui: { showAndFocusWindow } });
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).status = "disconnect";
  await logout(showDisconnected);
  // Only the last update counts; earlier ones may differ.
  expect(updateTrayIcon).toHaveBeenLastCalledWith(...shown);
  // Number turns false into 0 calls and true into 1.
  expect(showAndFocusWindow).toHaveBeenCalledTimes(Number(showDisconnected));
});

test("an error that arrives after the logout isn't shown", async () => {
  Object.assign(platform.modules, { notify: { updateTrayIcon: vi.fn() } });
  // Logs out before it replies, so the 401 arrives too late to matter.
  vi.spyOn(window, "fetch").mockImplementation(async () => {
    await logout();
    return new Response("", { status: 401 });
  });
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).status = "disconnect";
  // The caller sees a cancellation instead of the 401.
  await expect(reconnect()).rejects.toMatchObject({ code: "USER_CANCELED" });
});
