import { useCallback, useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { MemberStatusName } from "@/core/profile/member";
import useUserOnlineStatus from "@/views/common/use-current-user/use-user-online-status";

/** A colleague's status. Without a line to the server everybody counts as offline. */
export default function useMemberStatus(memberID: number | null | undefined): MemberStatusName {
  const isOnline = useUserOnlineStatus();
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!memberID) return () => {};
      const id = chathistoryAPI.membersStore.subscribe(memberID, listener);
      return () => {
        chathistoryAPI.membersStore.unsubscribe(id);
      };
    },
    [memberID],
  );
  const status = useSyncExternalStore(subscribe, () =>
    memberID
      ? (chathistoryAPI.membersStore.getMemberOrTemp(memberID).statusName ?? "offline")
      : "unverified",
  );
  return isOnline ? status : "offline";
}
