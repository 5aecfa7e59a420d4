import type { ChatCategory } from "@/core/im/im-chats";

type Categories = readonly ChatCategory[];

const placeOf = (categories: Categories, wanted: string): number =>
  categories.findIndex(({ id }) => id === wanted);

export const isAbove = (categories: Categories, id: string, other: string): boolean =>
  placeOf(categories, id) < placeOf(categories, other);

/** Moves a category to the place of another one; both ends of the list can be reached. */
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

/** What the user's settings keep. */
export const toCategorySettings = (categories: Categories) =>
  Object.fromEntries(categories.map(({ id, key, order }) => [id, { key, order }]));
