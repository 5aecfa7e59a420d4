import { type RefObject, useLayoutEffect, useState } from "react";

/**
 * Returns whether an element is visible. Opened apps stay in the page while another one is shown,
 * and use this to rest.
 */
export default function useIsShown(ref: RefObject<Element | null>): boolean {
  const [isShown, setShown] = useState(false);
  useLayoutEffect(() => {
    const element = ref.current;
    const update = () => setShown(element?.checkVisibility({ visibilityProperty: true }) ?? false);
    const observer = new MutationObserver(update);
    for (let around = element; around; around = around.parentElement) {
      observer.observe(around, { attributeFilter: ["class", "style", "hidden"] });
    }
    update();
    return () => observer.disconnect();
  }, [ref]);
  return isShown;
}
