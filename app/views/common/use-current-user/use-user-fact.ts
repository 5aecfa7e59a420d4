import { useSyncExternalStore } from "react";
import { events } from "@/core/events";
import { onSwapUser, onUserStatusChange } from "@/core/profile";

function subscribe(listener: () => void): () => void {
  const ids = [onUserStatusChange(listener), onSwapUser(listener)];
  return () => events.off(...ids);
}

/** What the current user's status says; draws again when that has changed. */
export const useUserFact = <Fact>(read: () => Fact): Fact => useSyncExternalStore(subscribe, read);
