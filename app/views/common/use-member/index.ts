import { useCallback, useMemo } from "react";
import useNotices from "@/components/hooks/use-notices";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";

/** A new list with every notice: the record in it may still be the same one, changed in place. */
export type MemberHolder = readonly [member: Member];

/** A colleague as they are now; somebody without a name until they are known. */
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
