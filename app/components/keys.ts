/**
 * What a key release may still do. A key that ended a composition, was used by a control or went
 * down before a dialog was there must not reach that dialog when it comes up.
 */
import type { KeyboardEvent as ReactKeyboardEvent } from "react";

const COMPOSITION_KEY = 229;

/** Keys of a running composition (Chinese, Japanese …) never send, pick or trigger anything. */
export function isComposing(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  const { isComposing, keyCode } = "nativeEvent" in event ? event.nativeEvent : event;
  return isComposing || keyCode === COMPOSITION_KEY;
}

interface Press {
  readonly time: number;
  /** The latest event of this press: a held key repeats it. */
  event: KeyboardEvent;
  used: boolean;
}

const presses = new Map<string, Press>();
let lastInput: "keyboard" | "pointer" = "pointer";

/** Whether the person acted by keyboard last: then a menu opens with its first item chosen. */
export const isKeyboardInUse = (): boolean => lastInput === "keyboard";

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
  } else presses.set(event.code, { time: event.timeStamp, event, used });
}

export interface KeyRelease {
  /** When the key went down, on the clock of `performance.now()`. */
  readonly pressedAt: number;
  /** A control or a composition has made use of the key. */
  readonly used: boolean;
}

/** What preceded the release of a key; nothing when it went down outside this page. */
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
