import type { MouseEvent, ReactNode } from "react";
import { showContextMenu } from "@/core/context-menu";
import MemberAvatar from "@/views/common/member-avatar";
import MemberNameSpan from "@/views/common/member-name-span";

export interface MemberButtonProps {
  memberID: number;
  /** Rendered after the name. */
  children?: ReactNode;
}

const AVATAR_SIZE = 16;

/** Avatar and name of a member. Clicking them opens the profile. */
export default function MemberButton({ memberID, children }: MemberButtonProps) {
  const showProfile = (event: MouseEvent) =>
    showContextMenu("member.profile", {
      event,
      showMentionBtn: false,
      member: memberID,
      // Keep the card open, so that the user can copy several values.
      options: { onItemClick: () => false },
    });
  return (
    <button type="button" className="app-conference-member" onClick={showProfile}>
      <MemberAvatar memberID={memberID} size={AVATAR_SIZE} />
      <MemberNameSpan memberID={memberID} className="x-text-ellipsis" />
      {children}
    </button>
  );
}
