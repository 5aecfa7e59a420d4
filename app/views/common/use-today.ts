import { useSyncExternalStore } from "react";
import { subscribeMinutes, unsubscribeMinutes } from "@/components/hooks/minute-ticker";

function follow(listener: () => void): () => void {
  const id = subscribeMinutes(listener);
  return () => unsubscribeMinutes(id);
}

const readDay = (): string => new Date().toDateString();

/** Renders the component again when the day changes, for texts such as "today" or "yesterday". */
export default function useToday(): string {
  return useSyncExternalStore(follow, readDay);
}

const readOffset = (): number => new Date().getTimezoneOffset();

/** Renders the component again when the system's time zone changes, for example after a flight. */
export const useTimeOffset = (): number => useSyncExternalStore(follow, readOffset);
