/*
 * Draws the current user's avatar with a status dot, as a button that opens the profile menu. The
 * record comes from one hook and the signal to render again after a status change from another.
 */
import { memo } from "react";
import Button from "@/components/button";
import { getUserStatus } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import MemberAvatarCommon from "@/views/common/member-avatar/member-avatar-common";
import useCurrentUser from "@/views/common/use-current-user";
import { useUserFact } from "@/views/common/use-current-user/use-user-fact";
import showUserProfileMenu from "./user-profile-menu";

const AVATAR_SIZE = 36;

/** Avatar of the user. Clicking it opens the user menu. */
function NavbarUser({ className }: { className?: string }) {
  const [user] = useCurrentUser();
  // Subscribe to the status, because it is changed in place on the user record.
  useUserFact(getUserStatus);
  // Must stay below both hooks, because React needs the same hooks in the same order in each
  // rendering, also without a user.
  if (!user) return null;
  // Read anew in each rendering, so a status that was changed in place shows up here. The account
  // stands in as the avatar's code while the id is empty.
  const { displayName, avatar, statusName, id, account } = user;
  return (
    <div className={classes("app-nav-user", className)}>
      <Button
        type="a"
        btnClass=""
        aria-haspopup="menu"
        aria-label={displayName}
        onClick={showUserProfileMenu}
      >
        <MemberAvatarCommon
          status={statusName}
          displayName={displayName}
          avatar={avatar}
          code={id || account}
          size={AVATAR_SIZE}
          showStatusDot
        />
      </Button>
    </div>
  );
}

export default memo(NavbarUser);
