import { useSyncExternalStore } from "react";
import { events } from "@/core/events";
import { isUserOnline, onSwapUser, onUserStatusChange } from "@/core/profile";

function subscribe(listener: () => void): () => void {
  const ids = [onUserStatusChange(listener), onSwapUser(listener)];
  return () => events.off(...ids);
}

/** Whether the user's line to the server is up. */
const useUserOnlineStatus = (): boolean =>
  useSyncExternalStore(subscribe, () => isUserOnline() ?? false);

export default useUserOnlineStatus;
