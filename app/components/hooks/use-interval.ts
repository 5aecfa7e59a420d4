import { useEffect, useState } from "react";
import { currentTick, subscribeMinutes, unsubscribeMinutes } from "./minute-ticker";

const MINUTES_OF_A_YEAR = 525_600;

/** Rerenders a component at an interval in minutes. 0, and values of a year or more, disable it. */
export default function useInterval(minutes = 1): number {
  const [tick, setTick] = useState(currentTick);
  useEffect(() => {
    if (minutes === 0 || minutes >= MINUTES_OF_A_YEAR) return;
    const id = subscribeMinutes(setTick, minutes);
    return () => unsubscribeMinutes(id);
  }, [minutes]);
  return tick;
}
