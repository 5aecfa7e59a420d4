import type { ChatCategory } from "@/core/im/im-chats";

/** Moves a category to the place of another one; both ends of the list can be reached. */
export function moveCategory(
  categories: readonly ChatCategory[],
  movedID: string,
  targetID: string,
): readonly ChatCategory[] {
  const moved = categories.find(({ id }) => id === movedID);
  const target = categories.find(({ id }) => id === targetID);
  if (!moved || !target || moved === target) return categories;
  const targetOrder = target.order ?? 0;
  const order = targetOrder + (targetOrder < (moved.order ?? 0) ? -0.5 : 0.5);
  return categories
    .map((category) => (category === moved ? { ...moved, order } : category))
    .sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
    .map((category, place) => ({ ...category, order: place + 1 }));
}

/** What the user's settings keep. The order of the entries is what lasts. */
export const toCategorySettings = (categories: readonly ChatCategory[]) =>
  Object.fromEntries(categories.map(({ id, key, order }) => [id, { key, order }]));
