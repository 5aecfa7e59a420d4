import { useCallback, useSyncExternalStore } from "react";
import { membersStore } from "@/core/members/members-store";
import type { MemberStatusName } from "@/core/profile/member";
import useUserOnlineStatus from "@/views/common/use-current-user/use-user-online-status";

/** A colleague's status. Without a line to the server everybody counts as offline. */
export default function useMemberStatus(memberID: number | null | undefined): MemberStatusName {
  const isOnline = useUserOnlineStatus();
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!memberID) return () => {};
      const id = membersStore.subscribe(memberID, listener);
      return () => {
        membersStore.unsubscribe(id);
      };
    },
    [memberID],
  );
  const status = useSyncExternalStore(subscribe, () =>
    memberID ? (membersStore.getMemberOrTemp(memberID).statusName ?? "offline") : "unverified",
  );
  return isOnline ? status : "offline";
}
