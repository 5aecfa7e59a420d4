/**
 * Many people double-click everything. When the first click opens or closes a dialog or menu, or moves
 * what was clicked, the second one must not reach what is there now.
 */

/** Where the latest series of clicks has begun. The layer is null for the page. */
let start: { readonly layer: Element | null; readonly control: Element | null } | undefined;

const CONTROL = "a, button, [role=button]";

/** Not if a chat moves up because it has a draft, or if all chats replace the search results. */
function isMeant(control: Element, target: Element): boolean {
  if (control.contains(target)) return true;
  // Several entries can be removed one after the other, but none is opened instead.
  return !control.checkVisibility() && !target.closest(CONTROL)?.hasAttribute("href");
}

export function dropSecondClick(event: MouseEvent): void {
  const { type, target, detail } = event;
  if (!(target instanceof Element)) return;
  const layer = target.closest(".display-layer");
  if (type === "mousedown" && detail < 2) {
    // After a click beside a menu, or on a toast, the next one works at once.
    const isFree = target.closest(".display-backdrop, .display-layer-messager");
    start = isFree ? undefined : { layer, control: target.closest(CONTROL) };
  } else if (detail > 1 && start) {
    const { control } = start;
    // The focus stays where the first click led it, since no click follows if the control moves now.
    if (control && type === "mousedown") event.preventDefault();
    if (layer === start.layer && (!control || isMeant(control, target))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
