import { useEffect, useEffectEvent } from "react";
import { events } from "@/core/events";
import { onUserReconnect } from "@/core/profile";

/** For what could perhaps only not be loaded because the line was cut: asks again once it is back. */
export default function useReconnect(isLacking: boolean, load: () => void): void {
  const reload = useEffectEvent(load);
  useEffect(() => {
    if (!isLacking) return undefined;
    const id = onUserReconnect(() => reload());
    return () => {
      events.off(id);
    };
  }, [isLacking]);
}
