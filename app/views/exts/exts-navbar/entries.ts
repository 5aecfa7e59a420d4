/** The items of pinned apps on the navbar. */
import { isRoutePathMatch } from "@/core/ui/router";
import type { AppExtension, AppMenuItem } from "@/exts/app-extension";
import { getOpenedApp } from "@/exts/ui";
import { compareNumbers } from "@/utils/list-helper";

export interface NavbarEntry {
  readonly id: string;
  readonly label: string;
  readonly hint?: string | undefined;
  readonly url: string;
  readonly icon: string;
  /** Undefined if the route decides. */
  readonly active?: boolean;
  readonly "data-app": string;
  /** Id of the item within the app. */
  readonly "data-menu": string;
}

/** As plain values, these make the whole window fail while it is drawn. */
const NEVER_PLAIN = /^(?:style|ref|children|dangerouslySetInnerHTML|on[A-Z].*)$/;

/** Returns the members that extension code may set, without handlers and markup. */
const plainMembersOf = (item: AppMenuItem): Partial<AppMenuItem> =>
  Object.fromEntries(
    Object.entries(item).filter(
      ([name, value]) =>
        ["string", "number", "boolean"].includes(typeof value) && !NEVER_PLAIN.test(name),
    ),
  );

function createEntry(app: AppExtension, item: AppMenuItem): NavbarEntry {
  const path = item.id ? `/${item.id}` : "";
  return {
    url: `#${app.baseRoutePath}${path}`,
    ...plainMembersOf(item),
    label: item.label,
    id: `${app.name}${path}`,
    icon: app.getIconPath(item.icon) ?? "",
    "data-app": app.name,
    "data-menu": item.id,
  };
}

function createEntries(app: AppExtension): readonly NavbarEntry[] {
  const isCurrent = isRoutePathMatch(app.baseRoutePath);
  const isOpened = getOpenedApp(app.name) !== undefined;
  return app.createAppMenuItems({ isCurrent, isOpened }).map((item) => createEntry(app, item));
}

/** Values to sort by, in order of importance. Smaller ones come first. */
const orderOf = (app: AppExtension): readonly number[] => [
  Number(!app.pinnedOnMainMenu),
  app.pinnedOnMenuOrder,
  app.installTime ?? 0,
];

export const createNavbarEntries = (apps: readonly AppExtension[]): readonly NavbarEntry[] =>
  apps.toSorted((a, b) => compareNumbers(orderOf(a), orderOf(b))).flatMap(createEntries);

/** Splits the entries into those that fit, and those behind the button "more" in the last row. */
export function fitEntries<Entry>(
  entries: readonly Entry[],
  rows: number,
): readonly [shown: readonly Entry[], more: readonly Entry[]] {
  const count = entries.length <= rows ? rows : Math.max(0, rows - 1);
  return [entries.slice(0, count), entries.slice(count)];
}
