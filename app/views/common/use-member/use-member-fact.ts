import { useCallback, useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Member } from "@/core/profile/member";

/**
 * Returns a value that is derived from a member. The component only renders again when this value
 * changes. Until the member is loaded, their names are empty.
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
