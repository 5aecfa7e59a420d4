import { useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

function subscribe(listener: () => void): () => void {
  const ids = [chathistoryAPI.onUserStatusChange(listener), chathistoryAPI.onSwapUser(listener)];
  return () => chathistoryAPI.events.off(...ids);
}

/**
 * Returns a value that depends on the current user's status. The component renders again when it
 * changes.
 */
export const useUserFact = <Fact>(read: () => Fact): Fact => useSyncExternalStore(subscribe, read);
