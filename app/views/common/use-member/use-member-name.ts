import { useCallback, useSyncExternalStore } from "react";
import { membersStore } from "@/core/members/members-store";

/** What a colleague is called now; an empty text until they are known. */
export default function useMemberName(memberID: number): string {
  const subscribe = useCallback(
    (listener: () => void) => {
      const id = membersStore.subscribe(memberID, listener);
      return () => {
        membersStore.unsubscribe(id);
      };
    },
    [memberID],
  );
  return useSyncExternalStore(subscribe, () => membersStore.getMemberOrTemp(memberID).displayName);
}
