import { useEffect, useState } from "react";

export interface Timer {
  /** Runs `action` after `delay` ms and cancels the previous action. */
  start(action: () => void, delay: number): void;
  stop(): void;
}

/** A timer that is cancelled when its component unmounts. */
export function useTimer(): Timer {
  const [timer] = useState((): Timer => {
    let pending: ReturnType<typeof setTimeout> | undefined;
    return {
      start(action, delay) {
        clearTimeout(pending);
        pending = setTimeout(action, delay);
      },
      stop: () => clearTimeout(pending),
    };
  });
  useEffect(() => timer.stop, [timer]);
  return timer;
}
