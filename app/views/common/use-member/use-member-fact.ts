import { useCallback, useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Member } from "@/core/profile/member";

/**
 * One fact about a colleague, who has no names until they are known. Its caller draws again only when
 * that fact has changed.
 */
export default function useMemberFact<Fact extends string | number | undefined>(
  memberID: number,
  read: (member: Member) => Fact,
): Fact {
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
  return useSyncExternalStore(subscribe, () =>
    read(chathistoryAPI.membersStore.getMemberOrTemp(memberID)),
  );
}
