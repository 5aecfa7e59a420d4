import { useEffect, useState } from "react";

/** What notifies the component, usually a store. */
export interface NoticeSource {
  /** Number of changes so far. Tells whether a notification was missed. */
  readonly changeCount: number;
}

/**
 * Rerenders the component with each notification, and once if the source has changed between the
 * rendering and the subscription, or while the component was hidden by `Activity`.
 *
 * @param subscribe must not change unless its subject does; returns a function that unsubscribes
 * @returns a number that changes with each notification
 */
export default function useNotices(
  source: NoticeSource,
  subscribe: (notify: () => void) => () => void,
): number {
  const [count, setCount] = useState(0);
  const { changeCount } = source;
  useEffect(() => {
    const notify = (): void => setCount((last) => last + 1);
    const stop = subscribe(notify);
    if (source.changeCount !== changeCount) notify();
    return stop;
  }, [source, subscribe]);
  return count;
}
