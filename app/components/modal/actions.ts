/** Default values and order of a dialog's buttons. */
import type { MouseEvent, ReactNode } from "react";

export interface ModalAction {
  /** "submit", "primary", "secondary", "cancel" or a custom type. */
  type?: string;
  label?: ReactNode;
  className?: string;
  /** Position in the row. Depends on the type by default. */
  order?: number;
  /** Return false to keep the dialog open. */
  click?: (action: ModalAction, event: MouseEvent<HTMLElement>) => unknown;
  /** The initial state; `disableModalAction` changes it later. */
  disabled?: boolean;
  id?: string;
}

export type ModalActions = readonly ModalAction[] | boolean | string | null | undefined;

/** Buttons for confirming, whose label names the action, and cancelling. */
export const confirmWith = (label: string): readonly ModalAction[] => [
  { type: "submit", label },
  { type: "cancel" },
];

const TYPES: Readonly<Record<string, { order: number; className: string }>> = {
  submit: { order: 9000, className: "bg-primary" },
  primary: { order: 8000, className: "bg-primary" },
  secondary: { order: 7000, className: "danger x-outline" },
  cancel: { order: -9000, className: "gray x-outline" },
};

export interface ActionTexts {
  readonly confirm: string;
  readonly cancel: string;
}

function listActions(actions: ModalActions): readonly ModalAction[] {
  if (actions === true) return [{ type: "submit" }, { type: "cancel" }];
  if (actions === "submit" || actions === "cancel") return [{ type: actions }];
  return Array.isArray(actions) ? actions : [];
}

function labelOf(type: string, texts: ActionTexts): string {
  if (type === "submit") return texts.confirm;
  return type === "cancel" ? texts.cancel : type.toUpperCase();
}

/**
 * Completes the actions and sorts them. The confirm button comes first, on macOS last. Custom types
 * always come first.
 */
export function arrangeActions(
  actions: ModalActions,
  texts: ActionTexts,
  isMac: boolean,
): readonly ModalAction[] {
  const list = listActions(actions);
  list.forEach((action, index) => {
    const { type } = action;
    const defaults = type ? TYPES[type] : undefined;
    if (defaults) action.order ??= index + defaults.order;
    if (!type) return;
    action.className ??= defaults?.className;
    action.label ??= labelOf(type, texts);
  });
  const own = list.filter(({ order }) => order === undefined);
  const ordered = list
    .filter(({ order }) => order !== undefined)
    .sort(({ order: a = 0 }, { order: b = 0 }) => (isMac ? a - b : b - a));
  return [...own, ...ordered];
}
