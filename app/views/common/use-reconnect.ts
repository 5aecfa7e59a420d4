import { useEffect, useEffectEvent } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

/** Loads missing data again after a reconnect. */
export default function useReconnect(isLacking: boolean, load: () => void): void {
  const reload = useEffectEvent(load);
  useEffect(() => {
    if (!isLacking) return undefined;
    const id = chathistoryAPI.onUserReconnect(() => reload());
    return () => {
      chathistoryAPI.events.off(id);
    };
  }, [isLacking]);
}
