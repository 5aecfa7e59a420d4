import { useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

function subscribe(listener: () => void): () => void {
  const ids = [chathistoryAPI.onUserStatusChange(listener), chathistoryAPI.onSwapUser(listener)];
  return () => chathistoryAPI.events.off(...ids);
}

/** What the current user's status says; draws again when that has changed. */
export const useUserFact = <Fact>(read: () => Fact): Fact => useSyncExternalStore(subscribe, read);
