import { type RefCallback, useCallback, useState } from "react";

const waiting = new WeakMap<Element, () => void>();
let sight: IntersectionObserver | undefined;

/** One observer is shared by all elements, because a long list has hundreds of them. */
function getSight(): IntersectionObserver {
  sight ??= new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) if (isIntersecting) waiting.get(target)?.();
  });
  return sight;
}

/** Returns whether an element has been in view. Stays true afterwards. */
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
