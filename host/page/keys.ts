/** Disables the browser's own keyboard shortcuts, which would open browser windows and toolbars. */
/** Keys that the browser handles together with Ctrl, and with Ctrl and Shift. */
const withControl = new Set("nthjdoupsfgelkwr123456789+-=0".split(""));
const withControlAndShift = new Set("nthwboadqmr+".split(""));
const alone = new Set(["F1", "F3", "F5", "F6", "F7", "F10", "F11"]);
const withAlt = new Set(["ArrowLeft", "ArrowRight", "Home", "f", "e", "d"]);
const navigationKeys = new Set(["Tab", "PageUp", "PageDown", "F4", "F5", "Delete"]);

type Key = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "shiftKey" | "altKey">;

/** Whether the browser handles the key, except for editing commands. */
function isBrowserKey({ key, code, ctrlKey, shiftKey, altKey }: Key): boolean {
  // With non-Latin keyboard layouts the browser uses the physical key.
  const letter = /^Key[A-Z]$/.test(code) && !/^[a-z]$/i.test(key) ? code.slice(3) : key;
  const name = letter.length === 1 ? letter.toLowerCase() : letter;
  if (altKey) return !ctrlKey && withAlt.has(name);
  // Opens the browser's task manager.
  if (shiftKey && name === "Escape") return true;
  // Shift+F10 opens the context menu of the focused element.
  if (!ctrlKey) return alone.has(name) && !(shiftKey && name === "F10");
  if (navigationKeys.has(name)) return name !== "Delete" || shiftKey;
  return (shiftKey ? withControlAndShift : withControl).has(name);
}

const opensDevTools = ({ key, code, ctrlKey, shiftKey }: Key): boolean =>
  key === "F12" || (ctrlKey && shiftKey && ["KeyI", "KeyJ", "KeyC"].includes(code));

/** Prevents the browser from zooming, which it would do for all windows at once. */
function cancelWheelZoom(): void {
  const stopZooming = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  /**
   * Only listens while Ctrl may be pressed, because a listener that can cancel the event slows down
   * scrolling. Without the focus, the page doesn't notice the key.
   */
  const follow = ({ ctrlKey }: Pick<MouseEvent, "ctrlKey">) => {
    if (ctrlKey || !document.hasFocus())
      window.addEventListener("wheel", stopZooming, { passive: false });
    else window.removeEventListener("wheel", stopZooming);
  };
  for (const type of ["keydown", "keyup", "mousemove"] as const)
    window.addEventListener(type, follow, { capture: true, passive: true });
  window.addEventListener("blur", () => follow({ ctrlKey: false }));
  follow({ ctrlKey: false });
}

export function cancelBrowserKeys(toggleDevTools: () => void): void {
  // Runs after the page's listeners, which may use the same keys.
  window.addEventListener("keydown", (event) => {
    if (opensDevTools(event)) {
      if (!event.defaultPrevented) toggleDevTools();
      event.preventDefault();
    } else if (isBrowserKey(event)) event.preventDefault();
  });
  cancelWheelZoom();
}
