import { useEffect, useEffectEvent } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

/** For what could perhaps only not be loaded because the line was cut: asks again once it is back. */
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
