import { useMemo } from "react";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";
import useRecordNotices from "@/views/common/use-record-notices";

/** Replaced with each notification, because the record may have been changed in place. */
export type MemberHolder = readonly [member: Member];

/** Returns a member. Until the member is loaded, the record has no name. */
export default function useMember(memberID: number): MemberHolder {
  const notice = useRecordNotices(membersStore, memberID);
  return useMemo(() => [membersStore.getMemberOrTemp(memberID)], [memberID, notice]);
}
