/**
 * While a context menu is open, the page around this frame has the focus. The browser then forgets
 * which element had it here; the menu's commands apply to that element.
 */
export function keepFocusDuringMenus(tellFocus: (hasFocus: boolean) => void): void {
  let focused: Element | null = null;
  window.addEventListener(
    "contextmenu",
    () => {
      focused = document.activeElement;
    },
    { capture: true },
  );
  window.addEventListener("blur", () => tellFocus(false));
  window.addEventListener("focus", () => {
    if (focused instanceof HTMLElement && document.activeElement === document.body)
      focused.focus({ preventScroll: true });
    focused = null;
    tellFocus(true);
  });
}
