/** Lets the wheel scroll the list around an embedded page, when the page itself has nothing to scroll. */

/** Start of the address with which the page reports a turn. The distance follows. */
export const WHEEL = "krt://webview/wheel/";

/** Runs in the page, and can only use what is defined inside. */
function reportWheel(start: string): void {
  const canScroll = (element: Element, distance: number): boolean => {
    const { overflowY } = getComputedStyle(element);
    const isPage = element === document.scrollingElement && overflowY !== "hidden";
    const { scrollTop, scrollHeight, clientHeight } = element;
    if (!isPage && !/auto|scroll/.test(overflowY)) return false;
    return distance > 0 ? scrollTop + clientHeight < scrollHeight - 1 : scrollTop > 0;
  };
  const listener = (event: WheelEvent): void => {
    const { deltaY, ctrlKey, defaultPrevented } = event;
    if (deltaY === 0 || ctrlKey || defaultPrevented) return;
    const isUsed = event
      .composedPath()
      .some((target) => target instanceof Element && canScroll(target, deltaY));
    if (!isUsed) window.open(start + deltaY, "_blank");
  };
  window.addEventListener("wheel", listener, { passive: true });
}

export const WHEEL_SCRIPT = `(${reportWheel})(${JSON.stringify(WHEEL)})`;

export function handOnWheel(webview: HTMLElement, url: string): void {
  const deltaY = Number(url.slice(WHEEL.length));
  if (!Number.isFinite(deltaY)) return;
  webview.dispatchEvent(new WheelEvent("wheel", { deltaY, bubbles: true, cancelable: true }));
}
