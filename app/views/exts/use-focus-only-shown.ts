import { type RefObject, useEffect, useRef } from "react";

/** In milliseconds. */
const CHECK_INTERVAL = 50;
/** While the user works in another program. */
const RARE_INTERVAL = 500;

const isShown = (element: Element): boolean =>
  element.isConnected && element.checkVisibility({ visibilityProperty: true });

/**
 * Keeps the keyboard away from hidden apps. Their pages can take it at any time, for example when they
 * reload and focus a field. What the user types would go there.
 */
export default function useFocusOnlyShown(area: RefObject<HTMLElement | null>): void {
  const last = useRef<Element>(null);
  const findHidden = (): HTMLElement | undefined => {
    const focused = document.activeElement;
    const isHidden = area.current?.contains(focused) && focused && !isShown(focused);
    return isHidden && focused instanceof HTMLElement ? focused : undefined;
  };

  const check = (): void => {
    const taker = findHidden();
    if (!taker) {
      last.current = document.activeElement;
      return;
    }
    taker.blur();
    const { current: before } = last;
    if (before instanceof HTMLElement && isShown(before)) before.focus({ preventScroll: true });
  };

  // If another app or section is shown now, it takes the keyboard itself if it needs it.
  useEffect(check);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const rest = (): void => clearTimeout(timer);
    // One embedded page can take the keyboard from another without an event. Giving it back during the
    // event of this window has no effect.
    const watch = (delay: number): void => {
      rest();
      timer = setTimeout(() => {
        watch(document.hasFocus() ? CHECK_INTERVAL : RARE_INTERVAL);
        check();
      }, delay);
    };
    const stop = new AbortController();
    const { signal } = stop;
    document.addEventListener("focusin", check, { signal });
    window.addEventListener("blur", () => watch(0), { signal });
    window.addEventListener("focus", rest, { signal });
    return () => {
      stop.abort();
      rest();
    };
  }, []);
}
