import type { KeyboardEvent } from "react";
import { isComposing } from "@/components/keys";

const STEPS: Readonly<Record<string, (current: number, count: number) => number>> = {
  ArrowDown: (current, count) => Math.min(current + 1, count - 1),
  ArrowUp: (current) => Math.max(current - 1, 0),
  Home: () => 0,
  End: (_, count) => count - 1,
};

/**
 * Moves the focus between the rows of a list with the arrow keys. Only one row has to be a tab
 * stop, so that Tab skips long lists.
 */
export const moveBetween =
  (rows: string) =>
  (event: KeyboardEvent<HTMLElement>): void => {
    const step = STEPS[event.key];
    const { target, currentTarget } = event;
    if (!step || event.defaultPrevented || event.altKey || isComposing(event)) return;
    const list = [...currentTarget.querySelectorAll<HTMLElement>(rows)];
    const current = target instanceof HTMLElement ? list.indexOf(target) : -1;
    if (current < 0) return;
    event.preventDefault();
    list[step(current, list.length)]?.focus();
  };

/** Focuses an adjacent row before a row is removed. Returns false if there is none. */
export function focusBeside(row: HTMLElement): boolean {
  const next = row.nextElementSibling ?? row.previousElementSibling;
  if (!(next instanceof HTMLElement)) return false;
  next.focus();
  return true;
}
