import { useCallback, useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

/** What a colleague is called now; an empty text until they are known. */
export default function useMemberName(memberID: number): string {
  const subscribe = useCallback(
    (listener: () => void) => {
      const id = chathistoryAPI.membersStore.subscribe(memberID, listener);
      return () => {
        chathistoryAPI.membersStore.unsubscribe(id);
      };
    },
    [memberID],
  );
  return useSyncExternalStore(
    subscribe,
    () => chathistoryAPI.membersStore.getMemberOrTemp(memberID).displayName,
  );
}
