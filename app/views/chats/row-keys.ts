import type { KeyboardEvent } from "react";
import { isComposing } from "@/components/keys";

const ROWS = ".app-menu-chat-item, .heading [aria-expanded]";

const STEPS: Readonly<Record<string, (current: number, count: number) => number>> = {
  ArrowDown: (current, count) => Math.min(current + 1, count - 1),
  ArrowUp: (current) => Math.max(current - 1, 0),
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** Arrow keys go from row to row, so that a long list is one stop on the way through the window. */
export function moveBetweenRows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  const { target, currentTarget } = event;
  if (!step || event.defaultPrevented || isComposing(event) || !(target instanceof HTMLElement))
    return;
  const rows = [...currentTarget.querySelectorAll<HTMLElement>(ROWS)];
  const current = rows.indexOf(target);
  if (current < 0) return;
  event.preventDefault();
  rows[step(current, rows.length)]?.focus();
}
