import { useSyncExternalStore } from "react";
import { events } from "@/core/events";
import { isUserVerified, onSwapUser, onUserStatusChange } from "@/core/profile";

function subscribe(listener: () => void): () => void {
  const ids = [onUserStatusChange(listener), onSwapUser(listener)];
  return () => events.off(...ids);
}

/** Whether somebody is logged in, be it that the line is down for a moment. */
const useUserVerified = (): boolean => useSyncExternalStore(subscribe, isUserVerified);

export default useUserVerified;
