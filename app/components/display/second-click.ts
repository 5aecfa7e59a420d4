/**
 * Many people double-click everything. When the first click opens or closes a dialog or menu, the second
 * one must not close it again, nor reach what was below.
 */

/** The layer in which the latest series of clicks has begun, null for the page. */
let start: Element | null | undefined;

export function dropSecondClick(event: MouseEvent): void {
  const { type, target, detail } = event;
  if (!(target instanceof Element)) return;
  const layer = target.closest(".display-layer");
  if (type === "mousedown" && detail < 2) {
    // After a click beside a menu, or on a toast, the next one works at once.
    const isFree = target.closest(".display-backdrop, .display-layer-messager");
    start = isFree ? undefined : layer;
  } else if (detail > 1 && start !== undefined && layer !== start) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
