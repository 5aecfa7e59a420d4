import { type RefObject, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { scrollIntoView } from "@/utils/html-helper";
import { changeHeight } from "./steady-box";

export interface Cut {
  /** Whether the content is too high to be shown as a whole without being asked for. */
  readonly isCut: boolean;
  readonly isExpanded: boolean;
  toggle(): void;
}

/**
 * Finds out whether an element is higher than its stylesheet allows. Only observes it, because
 * measuring would lay out messages that are out of view.
 */
export default function useCut(content: RefObject<HTMLElement | null>, mayBeHigh: boolean): Cut {
  const [isCut, setCut] = useState(false);
  const [isExpanded, setExpanded] = useState(false);
  useLayoutEffect(() => {
    const element = content.current;
    if (!element || !mayBeHigh || isCut) return undefined;
    const sizes = new ResizeObserver(() => {
      // Rendered immediately, so that the whole height is never visible.
      if (element.scrollHeight > element.clientHeight) flushSync(() => setCut(true));
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [content, mayBeHigh, isCut]);
  const toggle = (): void => {
    const element = content.current;
    if (!element) return;
    if (isExpanded) {
      flushSync(() => setExpanded(false));
      scrollIntoView(element.nextElementSibling);
    } else {
      changeHeight(element, () => flushSync(() => setExpanded(true)));
    }
  };
  return { isCut, isExpanded, toggle };
}
