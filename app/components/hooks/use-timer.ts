import { useEffect, useState } from "react";

export interface Timer {
  /** Runs `action` after `delay` ms, in place of what was to run before. */
  start(action: () => void, delay: number): void;
  stop(): void;
}

/** A timer that ends with its component. */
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
