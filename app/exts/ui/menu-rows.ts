/** Menus as tables. Each row says when it is offered. */
import type { MaybeMenuEntry } from "@/core/context-menu";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";

export interface MenuRow<Subject> {
  /** Key of the text, or its parts. */
  readonly label?: string | ((subject: Subject) => string);
  /** A row without a label is a divider. Superfluous ones are left out. */
  readonly when?: (subject: Subject) => unknown;
  readonly disabled?: (subject: Subject) => boolean;
  readonly click?: (subject: Subject) => unknown;
}

export const createMenuItems = <Subject>(
  rows: readonly MenuRow<Subject>[],
  subject: Subject,
): MaybeMenuEntry[] =>
  rows
    .filter(({ when }) => !when || when(subject))
    .map(({ label, disabled, click }) => {
      if (!label) return "divider";
      return {
        ...(typeof label === "string" && { id: label }),
        label: typeof label === "string" ? lang.string(label) : label(subject),
        disabled: disabled?.(subject) ?? !click,
        ...(click && { click: () => void perform(() => click(subject)) }),
      };
    });
