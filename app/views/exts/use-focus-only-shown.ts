import { type RefObject, useEffect } from "react";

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
  const findHidden = (): HTMLElement | undefined => {
    const focused = document.activeElement;
    const isHidden = area.current?.contains(focused) && focused && !isShown(focused);
    return isHidden && focused instanceof HTMLElement ? focused : undefined;
  };

  // The shown app or section has changed. The new one takes the keyboard itself if it needs it.
  useEffect(() => findHidden()?.blur());

  useEffect(() => {
    let last = document.activeElement;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const check = (): void => {
      const taker = findHidden();
      if (!taker) {
        last = document.activeElement;
        return;
      }
      taker.blur();
      if (last instanceof HTMLElement && isShown(last)) last.focus({ preventScroll: true });
    };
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
