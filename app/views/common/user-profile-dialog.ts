import type { DisplayLayer } from "@/components/display";
import { getCurrentUser } from "@/core/profile";
import { showMemberProfileDialog } from "./member-profile-dialog";

/** The card of whoever is logged in. The callback gets false when that is nobody. */
export function showUserProfileDialog(
  callback?: ((layer: DisplayLayer | false) => void) | null,
): ReturnType<typeof showMemberProfileDialog> {
  const user = getCurrentUser();
  if (user) return showMemberProfileDialog(user, callback);
  callback?.(false);
  return undefined;
}

export default { show: showUserProfileDialog };
