import type { ChatCategory } from "@/core/im/im-chats";
import { timeSequence } from "@/utils/fuid";

type Categories = readonly ChatCategory[];

const placeOf = (categories: Categories, wanted: string): number =>
  categories.findIndex(({ id }) => id === wanted);

export const isAbove = (categories: Categories, id: string, other: string): boolean =>
  placeOf(categories, id) < placeOf(categories, other);

/** Moves a category to the position of another one, including the first and the last. */
export function moveCategory(categories: Categories, moved: string, target: string): Categories {
  const from = placeOf(categories, moved);
  const to = placeOf(categories, target);
  if (from < 0 || to < 0 || from === to) return categories;
  const others = categories.filter((_, place) => place !== from);
  const arranged = [
    ...others.slice(0, to),
    ...categories.slice(from, from + 1),
    ...others.slice(to),
  ];
  return arranged.map((category, place) => ({ ...category, order: place + 1 }));
}

/** Built-in categories are sorted last unless their order is a timestamp. */
const isBuiltIn = ({ id }: ChatCategory): boolean => id.startsWith("_");

/** Returns the order in the format of the user's settings. */
export function toCategorySettings(categories: Categories) {
  const lastOwn = categories.findLastIndex((category) => !isBuiltIn(category));
  const isMixed = categories.slice(0, lastOwn).some(isBuiltIn);
  return Object.fromEntries(
    categories.map(({ id, key, order }, place) => [
      id,
      { key, order: isMixed && place <= lastOwn ? timeSequence() : order },
    ]),
  );
}
