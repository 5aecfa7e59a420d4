import type { ReactNode } from "react";
import type { ContextMenuItem as ShownMenuItem } from "@/components/context-menu";
import { getStringFromObject, type LocalizedText, lang } from "@/core/lang";

/** Texts by language name; `$default` for the languages that are missing. */
export type MenuLabels = Exclude<LocalizedText, string>;

/** A menu item as the owners of menus give it. */
export interface ContextMenuItem {
  id?: string;
  label?: ReactNode | MenuLabels;
  labels?: MenuLabels;
  title?: string;
  icon?: ShownMenuItem["icon"];
  /** Answering false keeps the menu open. */
  click?: ShownMenuItem["click"];
  url?: string;
  disabled?: boolean;
  hidden?: boolean;
  checked?: boolean;
  type?: string;
  /** Where the item goes: before the item that stands at this place, counted from 0. */
  order?: number;
  className?: string;
  render?: ShownMenuItem["render"];
  extraView?: ReactNode;
  /** Other names of `id`, `click` and `url`, which the actions of files use. */
  key?: string;
  onClick?: ShownMenuItem["onClick"];
  href?: string;
  [attribute: string]: unknown;
}

export type ContextMenuEntry = ContextMenuItem | "divider" | "-" | "separator";

/** An entry, or nothing, so that owners can write `condition && item`. */
export type MaybeMenuEntry = ContextMenuEntry | null | undefined | false | "" | 0;

const DIVIDERS: ReadonlySet<unknown> = new Set(["divider", "-", "separator"]);

const isItem = (entry: unknown): entry is ContextMenuItem =>
  typeof entry === "object" && entry !== null;

export const idOf = (entry: unknown): string | undefined =>
  isItem(entry) ? (entry.id ?? entry.key) : undefined;

export const isDividerItem = (entry: unknown): boolean =>
  DIVIDERS.has(isItem(entry) ? entry.type : entry);

/** Appends a divider unless the list is empty or ends with one. */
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
  // Labels without a fitting language still say more than an empty item.
  const fallback = isLabels(label) ? getStringFromObject(label) : label;
  return { ...item, label: text ?? fallback };
}

/**
 * The list as a menu shows it: labels in the current language, one item per id (the later one, at
 * the earlier one's place), ordered, and dividers only between items.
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
  return tryRemoveLastDivider(placed.sort((a, b) => a.place - b.place).map(({ item }) => item));
}
