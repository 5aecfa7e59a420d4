import { type RefCallback, useCallback, useState } from "react";

const waiting = new WeakMap<Element, () => void>();
let sight: IntersectionObserver | undefined;

/** One observer for all elements of the page: a long list has hundreds. */
function getSight(): IntersectionObserver {
  sight ??= new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) if (isIntersecting) waiting.get(target)?.();
  });
  return sight;
}

/** Whether an element has come into view; then it stays true. */
export default function useSeen(): readonly [ref: RefCallback<Element>, isSeen: boolean] {
  const [isSeen, setSeen] = useState(false);
  const ref = useCallback((element: Element | null) => {
    if (!element) return undefined;
    const stop = (): void => {
      getSight().unobserve(element);
      waiting.delete(element);
    };
    waiting.set(element, () => {
      stop();
      setSeen(true);
    });
    getSight().observe(element);
    return stop;
  }, []);
  return [ref, isSeen];
}
