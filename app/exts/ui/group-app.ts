/*
 * Shows or hides the "group" app by the current user's rights, at once and after each change of
 * user or status.
 */
import { asStop, type Stop } from "@/core/events";
import { getCurrentUser, onSwapUser, onUserStatusChange } from "@/core/profile";
import { getAppExt, triggerExtensionChange } from "@/exts/exts";

function update(): void {
  const app = getAppExt("group");
  // Without a user this is true, which hides the app.
  const hidden = !getCurrentUser()?.isSuperAdmin;
  if (!app || app.hidden === hidden) return;
  app.hidden = hidden;
  triggerExtensionChange(app);
}

/** Offers the app for managing groups to super administrators only. */
export function followSuperAdmin(): Stop {
  update();
  return asStop(onUserStatusChange(update), onSwapUser(update));
}
