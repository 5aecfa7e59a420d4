import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { getUserFromStore } from "@/core/profile/user-store";
import platform from "@/platform";
import { startClosing } from "./close";

vi.spyOn(console, "log").mockReturnValue();

test("closing the window saves the logged-in user, not the text of the login form", async () => {
  const setWindowBeforeCloseHandler = vi.fn();
  const ui = { setWindowBeforeCloseHandler, setWindowRequestCloseHandler: vi.fn() };
  Object.assign(platform.modules, { ui });
  startClosing();
  const [finishSession] = setWindowBeforeCloseHandler.mock.lastCall ?? [];

  const user = setCurrentUser(createUser({ server: "a.b", account: "mai", authKey: "tavrxi" }));
  await finishSession();
  expect(getUserFromStore(user.identify)).toBeUndefined();
  user.status = "disconnect";
  await finishSession();
  expect(getUserFromStore(user.identify)).toMatchObject({ account: "mai" });

  // Reloads don't call the close handlers, so `pagehide` has to save the change.
  user.config.sendMessageHotkey = "Ctrl+Enter";
  window.dispatchEvent(new Event("pagehide"));
  const config = { "shortcut.sendMessage": "Ctrl+Enter" };
  expect(getUserFromStore(user.identify)).toMatchObject({ config });
});
