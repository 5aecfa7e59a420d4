/** Profile card that opens when a name or an avatar is clicked. Loaded on first use. */
import { lazy, Suspense } from "react";
import { addContextMenuCreator, type MenuContext } from "@/core/context-menu";
import { Member } from "@/core/profile/member";

declare module "@/core/context-menu" {
  interface MenuContext {
    memberID?: number | string;
    /** Add an item for mentioning the member in the open chat. */
    showMentionBtn?: boolean;
  }
}

const MemberProfileMenu = lazy(() => import("./profile-card"));

/**
 * Returns the id of a member, or 0 if the value is invalid. Links contain ids in the form "#12".
 */
export const readMemberID = (member: unknown): number =>
  member instanceof Member
    ? member.id
    : Number.parseInt(String(member ?? "").replace(/^#/, ""), 10) || 0;

function createCard({ params, memberID, member, showMentionBtn }: MenuContext) {
  const [first, offersMention = showMentionBtn, isPlain] = params ?? [];
  const id = readMemberID(first ?? memberID ?? member);
  if (id <= 0) return [];
  const card = (
    <Suspense>
      <MemberProfileMenu
        memberID={id}
        showMentionBtn={offersMention === true}
        disableButton={isPlain === true}
      />
    </Suspense>
  );
  return [{ id: "member-profile-card", render: () => card }];
}

addContextMenuCreator("member.profile", createCard, { apiLevel: 4 });
