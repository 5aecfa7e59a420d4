/** Selection in a list that changes, for example while searching. Keeps the order of selection. */

export type Choice = readonly number[];

/** @typeParam ID id of a member or gid of a chat */
export const toggleMember = <ID>(chosen: readonly ID[], id: ID): readonly ID[] =>
  chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id];

const without = (ids: readonly number[], others: readonly number[]): number[] => {
  const removed = new Set(others);
  return ids.filter((id) => !removed.has(id));
};

export const areAllChosen = (chosen: Choice, shown: readonly number[]): boolean =>
  shown.length > 0 && without(shown, chosen).length === 0;

/** Selects all shown members, or deselects them if all are selected. */
export const toggleAll = (chosen: Choice, shown: readonly number[]): Choice =>
  areAllChosen(chosen, shown) ? without(chosen, shown) : [...chosen, ...without(shown, chosen)];

export const invertShown = (chosen: Choice, shown: readonly number[]): Choice => [
  ...without(chosen, shown),
  ...without(shown, chosen),
];
