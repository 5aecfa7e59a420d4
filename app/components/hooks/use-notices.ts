import { useEffect, useRef, useState } from "react";

/**
 * Rerenders the component with each notification. A component hidden by `Activity` isn't notified,
 * and renders once when it is shown again.
 *
 * @param subscribe must not change unless its subject does; returns a function that unsubscribes
 * @returns a number that changes with each notification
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
