import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { setCurrentUser } from "@/core/profile";
import { User } from "@/core/profile/user";
import platform from "@/platform";
import AppView from "./app-view";

test("after a logout that follows the login immediately, the user can type at once", async () => {
  // Other test files may save accounts at the same time, and the first window logs in
  // automatically.
  Object.assign(platform.modules.ui, { isFirstMainWindow: () => false });
  const user = new User({ server: "https://chat.example", account: "mia" });
  setCurrentUser(user);
  draw(<AppView />);
  const view = () => stage.querySelector("#app-view");
  user.status = "online";
  await expect.poll(() => view()?.className).toContain("hide-login");
  const form = () => stage.querySelector(".app-login-form");
  await expect.poll(() => form()?.checkVisibility({ visibilityProperty: true })).toBeFalsy();
  user.markUnverified();
  await expect.poll(() => view()?.className).not.toContain("hide-login");
  await expect.poll(() => document.activeElement?.closest(".app-login-form")).toBeTruthy();
});
