import type { MouseEvent, ReactNode } from "react";
import { showContextMenu } from "@/core/context-menu";
import MemberAvatar from "@/views/common/member-avatar";
import MemberNameSpan from "@/views/common/member-name-span";

export interface MemberButtonProps {
  memberID: number;
  /** Stands behind the name. */
  children?: ReactNode;
}

const AVATAR_SIZE = 16;

/** Somebody's picture and name, which open their profile. */
export default function MemberButton({ memberID, children }: MemberButtonProps) {
  const showProfile = (event: MouseEvent) =>
    showContextMenu("member.profile", {
      event,
      showMentionBtn: false,
      member: memberID,
      // Whoever copies a number from the card still needs it.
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
