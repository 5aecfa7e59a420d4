/**
 * Moves the focus on when the focused element disappears, for example because its button was only
 * needed once. Otherwise keyboard users would lose their place without seeing it.
 */
import { isKeyboardInUse } from "@/components/keys";

const isUsable = (element: Element): boolean =>
  element.isConnected &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !element.matches(":disabled");

/** For lists that become empty: the heading of their group, or the tab of the page that is shown. */
const LEADERS = ".heading [aria-expanded], nav [aria-current=page]";

/** Returns the elements that can take the focus, the best one first. */
function listHeirs(element: Element): Element[] {
  // The row that loads more of a list begins with another class.
  const kind = element.matches(".item") ? "item" : element.classList[0];
  const { nextElementSibling: next, previousElementSibling: previous } = element;
  const rows = [next, previous].filter((row) => kind && row?.classList.contains(kind));
  const heirs = rows.filter((row) => row !== null);
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (around.hasAttribute("tabindex")) heirs.push(around);
  }
  return heirs;
}

/** Handles the event "focusout", which browsers also send when an element is removed or disabled. */
export function replaceLostFocus({ target, relatedTarget }: FocusEvent): void {
  if (relatedTarget || !isKeyboardInUse() || !(target instanceof Element)) return;
  const heirs = listHeirs(target);
  const area = target.closest(".group-list, section");
  // After the next frame, because most views move the focus themselves.
  requestAnimationFrame(() =>
    setTimeout(() => {
      if (document.activeElement !== document.body || isUsable(target)) return;
      // A row that moves to another group is created again there.
      const moved = target.id ? document.getElementById(target.id) : null;
      const leader = area?.querySelector(LEADERS);
      const heir = [moved, ...heirs, leader].find((one) => one && isUsable(one));
      if (heir instanceof HTMLElement) heir.focus({ preventScroll: true, focusVisible: true });
    }),
  );
}
