/** The browser's own keys would open its windows and bars beside our page. */
import { host } from "./ipc-renderer";

/** Letters and others that the browser takes together with Ctrl; with Shift as well, the second row. */
const withControl = new Set("nthjdoupsfgelkwr123456789+-=0".split(""));
const withControlAndShift = new Set("nthwboadqmr+".split(""));
const alone = new Set(["F1", "F3", "F5", "F6", "F7", "F10", "F11"]);
const withAlt = new Set(["ArrowLeft", "ArrowRight", "Home", "f", "e", "d"]);
const navigationKeys = new Set(["Tab", "PageUp", "PageDown", "F4", "F5", "Delete"]);

type Key = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "shiftKey" | "altKey">;

/** Says whether the browser itself would act on the key in a way that isn't editing. */
function isBrowserKey({ key, code, ctrlKey, shiftKey, altKey }: Key): boolean {
  // On a keyboard with other letters the browser goes by the place of the key.
  const letter = /^Key[A-Z]$/.test(code) && !/^[a-z]$/i.test(key) ? code.slice(3) : key;
  const name = letter.length === 1 ? letter.toLowerCase() : letter;
  if (altKey) return !ctrlKey && withAlt.has(name);
  if (!ctrlKey) return alone.has(name);
  if (navigationKeys.has(name)) return name !== "Delete" || shiftKey;
  return (shiftKey ? withControlAndShift : withControl).has(name);
}

const opensDevTools = ({ key, code, ctrlKey, shiftKey }: Key): boolean =>
  key === "F12" || (ctrlKey && shiftKey && ["KeyI", "KeyJ", "KeyC"].includes(code));

export function cancelBrowserKeys(): void {
  const stopZooming = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  // After the page's own listeners, which may use the same keys.
  window.addEventListener("keydown", (event) => {
    if (opensDevTools(event)) {
      if (!event.defaultPrevented) host.send("toggle-dev-tools");
      event.preventDefault();
    } else if (isBrowserKey(event)) event.preventDefault();
    // Only while Ctrl is down: a listener that may cancel slows down all scrolling.
    if (event.key === "Control") window.addEventListener("wheel", stopZooming, { passive: false });
  });
  const letScroll = () => window.removeEventListener("wheel", stopZooming);
  window.addEventListener("keyup", (event) => {
    if (event.key === "Control") letScroll();
  });
  window.addEventListener("blur", letScroll);
}
