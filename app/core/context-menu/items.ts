import type { ReactNode } from "react";
import type { ContextMenuItem as ShownMenuItem } from "@/components/context-menu";
import { getStringFromObject, type LocalizedText, lang } from "@/core/lang";

/** Texts by language; `$default` is used for missing languages. */
export type MenuLabels = Exclude<LocalizedText, string>;

/** A menu item as modules define it. */
export interface ContextMenuItem {
  id?: string;
  label?: ReactNode | MenuLabels;
  labels?: MenuLabels;
  title?: string;
  icon?: ShownMenuItem["icon"];
  /** Return false to keep the menu open. */
  click?: ShownMenuItem["click"];
  url?: string;
  disabled?: boolean;
  hidden?: boolean;
  checked?: boolean;
  type?: string;
  /** Index of the item before which this one is inserted. */
  order?: number;
  className?: string;
  render?: ShownMenuItem["render"];
  extraView?: ReactNode;
  /** Aliases of `id`, `click` and `url`, used by file actions. */
  key?: string;
  onClick?: ShownMenuItem["onClick"];
  href?: string;
  [attribute: string]: unknown;
}

export type ContextMenuEntry = ContextMenuItem | "divider" | "-" | "separator";

/** Falsy values are ignored, which allows `condition && item`. */
export type MaybeMenuEntry = ContextMenuEntry | null | undefined | false | "" | 0;

const DIVIDERS: ReadonlySet<unknown> = new Set(["divider", "-", "separator"]);

const isItem = (entry: unknown): entry is ContextMenuItem =>
  typeof entry === "object" && entry !== null;

export const idOf = (entry: unknown): string | undefined =>
  isItem(entry) ? (entry.id ?? entry.key) : undefined;

export const isDividerItem = (entry: unknown): boolean =>
  DIVIDERS.has(isItem(entry) ? entry.type : entry);

/** Adds a divider unless the list is empty or already ends with one. */
export function tryAddDividerItem<Entry>(
  items: (Entry | ContextMenuItem)[],
): (Entry | ContextMenuItem)[] {
  if (items.length > 0 && !isDividerItem(items.at(-1))) items.push({ type: "divider" });
  return items;
}

export function tryRemoveLastDivider<Entry>(items: Entry[]): Entry[] {
  if (items.length > 0 && isDividerItem(items.at(-1))) items.pop();
  return items;
}

const isLabels = (label: unknown): label is MenuLabels =>
  isItem(label) && !Array.isArray(label) && !("$$typeof" in label);

function withPlainLabel({ labels, ...item }: ContextMenuItem): ShownMenuItem {
  const { label } = item;
  const byLanguage = labels ?? (isLabels(label) ? label : undefined);
  if (!byLanguage) return { ...item, label: label as ReactNode };
  const text = byLanguage[String(lang.name)] ?? byLanguage.$default;
  // Uses any available language if there is no text for the current one.
  const fallback = isLabels(label) ? getStringFromObject(label) : label;
  return { ...item, label: text ?? fallback };
}

/**
 * Prepares items for a menu: translates labels, sorts the items and removes superfluous dividers.
 * If an id occurs twice, the later item replaces the earlier one.
 */
export function formatContextMenuItems(
  entries: readonly MaybeMenuEntry[],
  formatter?: ((item: ShownMenuItem) => ShownMenuItem) | null,
): ShownMenuItem[] {
  const items: ShownMenuItem[] = [];
  for (const entry of entries) {
    if (isDividerItem(entry)) {
      tryAddDividerItem(items as ContextMenuItem[]);
      continue;
    }
    if (!isItem(entry)) continue;
    const labelled = withPlainLabel(entry);
    const item = formatter ? formatter(labelled) : labelled;
    const id = idOf(item);
    const place = id ? items.findIndex((earlier) => idOf(earlier) === id) : -1;
    if (place >= 0) items[place] = item;
    else items.push(item);
  }
  const placed = items.map(({ order, ...item }, index) => ({
    item,
    place: typeof order === "number" ? order : index + 0.0001,
  }));
  const sorted: ShownMenuItem[] = [];
  for (const { item } of placed.sort((a, b) => a.place - b.place)) {
    // An item that has moved may have been the only one between two dividers.
    if (isDividerItem(item)) tryAddDividerItem(sorted);
    else sorted.push(item);
  }
  return tryRemoveLastDivider(sorted);
}
