import type { MouseEvent } from "react";
import { showContextMenu } from "@/core/context-menu";
import type { Member } from "@/core/profile/member";

export function showMemberCard(
  event: MouseEvent<HTMLElement>,
  member: Member,
  { showMentionBtn = false, gap = 0 } = {},
): void {
  const list = event.currentTarget.closest(".app-member-list") ?? event.currentTarget;
  const x = list.getBoundingClientRect().left - gap;
  const options = { position: { x, direction: "bottom-left" } };
  showContextMenu("member.profile", { event, member, showMentionBtn, options });
}
