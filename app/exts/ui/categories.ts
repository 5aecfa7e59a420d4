/** Groups apps for the launcher. */
import config from "@/config";
import { lang } from "@/core/lang";
import type { AppExtension } from "@/exts/app-extension";
import { localizedTextOf, textOf } from "@/exts/package";
import { isRecord } from "@/utils/is-record";

export interface AppCategory {
  readonly name: string;
  readonly label: string | undefined;
  readonly list: readonly AppExtension[];
}

type Category = Omit<AppCategory, "list"> & { readonly order: number };

/**
 * Order of a category that is neither built in nor configured, which puts it behind the built-in
 * ones.
 */
const LAST = Number.MAX_SAFE_INTEGER;
const OTHERS = "others";

/**
 * Orders count down from the end, so "buildIn" (LAST - 3) comes before "remote" and "others" (LAST
 * - 1), and small configured orders such as 0 or 9 come before all three.
 */
const createBuiltInCategories = (): readonly Category[] =>
  [OTHERS, "remote", "buildIn"].map((name, index) => ({
    name,
    label: lang.string(`exts.category.${name}`),
    order: LAST - 1 - index,
  }));

/** @param configured a list of categories, or an object with categories by name */
function readCategories(configured: unknown): readonly Category[] {
  // The keys of a list are only indexes, so a list entry without a name is dropped, while an
  // object entry falls back to its key.
  const isList = Array.isArray(configured);
  return Object.entries(isList || isRecord(configured) ? configured : {}).flatMap(
    ([key, category], index) => {
      if (!isRecord(category)) return [];
      const name = textOf(category.name) ?? (isList ? undefined : key);
      if (name === undefined) return [];
      const order = !isList && typeof category.order === "number" ? category.order : index;
      return [{ name, label: localizedTextOf(category.label), order }];
    },
  );
}

/** Returns the categories that have apps, in their order. */
export function getCategorizedExts(
  apps: readonly AppExtension[],
  configured: unknown = config.ui["exts.categories"],
): readonly AppCategory[] {
  const ownCategories = readCategories(configured);
  // Later entries win: a configured "buildIn" replaces the built-in one.
  const categories = new Map(
    [...createBuiltInCategories(), ...ownCategories].map((category) => [category.name, category]),
  );
  // With own categories configured, an app of an unknown category moves to "others". Otherwise it
  // keeps its category, labelled with the bare name.
  const categoryOf = ({ category = OTHERS }: AppExtension): string =>
    ownCategories.length > 0 && !categories.has(category) ? OTHERS : category;
  const names = new Set(apps.map(categoryOf));
  return [...names]
    .map((name) => ({ name, label: name, order: LAST, ...categories.get(name) }))
    .sort((a, b) => a.order - b.order)
    .map(({ name, label }) => ({
      name,
      label,
      list: apps.filter((app) => categoryOf(app) === name),
    }));
}
