import { type RefCallback, useCallback, useState } from "react";

const watched = new WeakMap<Element, (isSeen: boolean) => void>();
let sight: IntersectionObserver | undefined;

/** One observer is shared by all elements, because a long list has hundreds of them. */
function getSight(): IntersectionObserver {
  sight ??= new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) watched.get(target)?.(isIntersecting);
  });
  return sight;
}

/** Returns whether an element is in view. */
export default function useSeen(): readonly [ref: RefCallback<Element>, isSeen: boolean] {
  const [isSeen, setSeen] = useState(false);
  const ref = useCallback((element: Element | null) => {
    if (!element) return undefined;
    watched.set(element, setSeen);
    getSight().observe(element);
    return () => {
      getSight().unobserve(element);
      watched.delete(element);
    };
  }, []);
  return [ref, isSeen];
}
