import { useCallback, useMemo } from "react";
import useNotices from "@/components/hooks/use-notices";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";

/** Replaced with each notification, because the record may have been changed in place. */
export type MemberHolder = readonly [member: Member];

/** Returns a member. Until the member is loaded, the record has no name. */
export default function useMember(memberID: number): MemberHolder {
  const subscribe = useCallback(
    (notify: () => void) => {
      const id = membersStore.subscribe(memberID, notify);
      return () => {
        membersStore.unsubscribe(id);
      };
    },
    [memberID],
  );
  const notice = useNotices(subscribe);
  return useMemo(() => [membersStore.getMemberOrTemp(memberID)], [memberID, notice]);
}
