/**
 * Tracks pressed keys. A dialog must ignore the release of keys that were pressed before it opened,
 * or that a control or input method has used.
 */
import type { KeyboardEvent as ReactKeyboardEvent } from "react";
import { getStoreItem, setStoreItem } from "@/utils/store";

const COMPOSITION_KEY = 229;
const COMPOSES = "COMPOSES_TEXT";

/** Whether the key belongs to text composition, for example with a Chinese input method. */
export function isComposing(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  const { isComposing, keyCode } = "nativeEvent" in event ? event.nativeEvent : event;
  return isComposing || keyCode === COMPOSITION_KEY;
}

interface Press {
  /** Not the event's own time. With some input methods, that is the time of an earlier press. */
  readonly time: number;
  /** The latest keydown event; holding a key repeats it. */
  event: KeyboardEvent;
  used: boolean;
}

const presses = new Map<string, Press>();
let lastInput: "keyboard" | "pointer" = "pointer";

/** Whether the keyboard was used last. Menus then focus their first item. */
export const isKeyboardInUse = (): boolean => lastInput === "keyboard";

/** Whether text has been composed on this computer, for example with a Chinese input method. */
export const isInputMethodInUse = (): boolean => getStoreItem(COMPOSES) === true;

const CONTROLS = {
  Enter:
    "a[href], button, summary, select, textarea, [contenteditable]:not([contenteditable=false])",
  Escape: "select:open",
};

function isUsedByControl({ key, target }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  if (key !== "Enter" && key !== "Escape") return false;
  return target.closest(CONTROLS[key]) !== null;
}

function notePress(event: KeyboardEvent): void {
  lastInput = "keyboard";
  const used = isComposing(event) || isUsedByControl(event);
  const press = presses.get(event.code);
  if (press && event.repeat) {
    press.used ||= used || press.event.defaultPrevented;
    press.event = event;
  } else presses.set(event.code, { time: performance.now(), event, used });
  if (isComposing(event) && !isInputMethodInUse()) setStoreItem(COMPOSES, true);
}

export interface KeyRelease {
  /** Time of the first keydown, as in `performance.now()`. */
  readonly pressedAt: number;
  /** Whether a control or an input method has handled the key. */
  readonly used: boolean;
}

/** Returns the state of a released key, or undefined if it was pressed outside this page. */
export function releaseOf(event: KeyboardEvent): KeyRelease | undefined {
  const press = presses.get(event.code);
  return press && { pressedAt: press.time, used: press.used || press.event.defaultPrevented };
}

if (typeof window !== "undefined") {
  window.addEventListener("keydown", notePress, true);
  window.addEventListener("blur", () => presses.clear());
  window.addEventListener(
    "pointerdown",
    () => {
      lastInput = "pointer";
    },
    true,
  );
}
