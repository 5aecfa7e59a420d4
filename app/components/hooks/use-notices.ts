import { useEffect, useRef, useState } from "react";

/**
 * Draws the caller again with each notice. A view that an `Activity` hides hears none, and draws again
 * once when it is shown.
 *
 * @param subscribe the same function until the subject changes; returns the way to stop
 * @returns another number after each notice
 */
export default function useNotices(subscribe: (notify: () => void) => () => void): number {
  const [count, setCount] = useState(0);
  const wasStopped = useRef(false);
  useEffect(() => {
    const notify = (): void => setCount((last) => last + 1);
    const stop = subscribe(notify);
    if (wasStopped.current) notify();
    return () => {
      wasStopped.current = true;
      stop();
    };
  }, [subscribe]);
  return count;
}
