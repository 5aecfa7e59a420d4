import { useSyncExternalStore } from "react";
import { subscribeMinutes, unsubscribeMinutes } from "@/components/hooks/minute-ticker";

function follow(listener: () => void): () => void {
  const id = subscribeMinutes(listener);
  return () => unsubscribeMinutes(id);
}

const readDay = (): string => new Date().toDateString();

/** Draws whoever writes "today" or "yesterday" anew when a night has passed. */
export default function useToday(): string {
  return useSyncExternalStore(follow, readDay);
}
