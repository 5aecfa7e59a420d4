/**
 * Many people double-click everything. When the first click opens or closes a dialog or menu, or moves
 * what was clicked, the second one must not reach what is there now.
 */

/** Where the latest series of clicks has begun. The layer is null for the page. */
let start: { readonly layer: Element | null; readonly control: Element | null } | undefined;

export function dropSecondClick(event: MouseEvent): void {
  const { type, target, detail } = event;
  if (!(target instanceof Element)) return;
  const layer = target.closest(".display-layer");
  if (type === "mousedown" && detail < 2) {
    // After a click beside a menu, or on a toast, the next one works at once.
    const isFree = target.closest(".display-backdrop, .display-layer-messager");
    start = isFree ? undefined : { layer, control: target.closest("a, button, [role=button]") };
  } else if (detail > 1 && start) {
    const { control } = start;
    // A chat with a draft moves up when it's left. What replaces a row that is gone may be meant.
    const isMoved = control?.checkVisibility() && !control.contains(target);
    if (layer === start.layer && !isMoved) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
