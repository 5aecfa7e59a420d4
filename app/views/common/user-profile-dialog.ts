import type { DisplayLayer } from "@/components/display";
import { getCurrentUser } from "@/core/profile";
import { showMemberProfileDialog } from "./member-profile-dialog";

/**
 * Shows the profile of the current user. The callback is called with false if nobody is logged in.
 */
export function showUserProfileDialog(
  callback?: ((layer: DisplayLayer | false) => void) | null,
): ReturnType<typeof showMemberProfileDialog> {
  const user = getCurrentUser();
  if (user) return showMemberProfileDialog(user, callback);
  callback?.(false);
  return undefined;
}

export default { show: showUserProfileDialog };
