/** The list of message indexes that a chat shows: rising, and without holes up to its newest. */

const DEFAULT_BEFORE = 20;
const MOST_MISSED = 100;

const countUp = (from: number, to: number): number[] =>
  Array.from({ length: Math.max(0, to - from + 1) }, (_, step) => from + step);

/**
 * Closes the holes in a list. What lies before the last hole is left out, but for a few indexes: it
 * can be loaded again. Lists with fractional indexes stay as they are.
 *
 * @param last the chat's newest index
 */
export function closeGaps(
  list: readonly number[],
  last: number,
  before = DEFAULT_BEFORE,
): readonly number[] {
  const [first] = list;
  if (first === undefined || !Number.isInteger(last)) return list;
  const reachesLast = list.at(-1) === last;
  if (reachesLast && list.length === last - first + 1) return list;
  if (list.length < 2 && reachesLast) return list;
  if (!list.every(Number.isInteger)) return list;
  let start = last;
  for (let at = list.length - (reachesLast ? 2 : 1); list[at] === start - 1; at--) start--;
  return countUp(Math.max(start - before, 1), Math.max(last, 1));
}

/**
 * What a list lacks up to the newest message, after a time offline. Nothing when that is much, or when
 * the list is so short that nobody can have scrolled back in it.
 */
export function listMissed(list: readonly number[], last: number): readonly number[] {
  const missed = last - (list.at(-1) ?? 0);
  const isJoined = list.length > DEFAULT_BEFORE && missed > 1 && missed <= MOST_MISSED;
  return isJoined && Number.isInteger(missed) ? countUp(last - missed + 1, last) : [];
}

const isRising = (list: readonly number[]): boolean =>
  list.every((index, at) => at === 0 || index > Number(list[at - 1]));

/** Adds indexes to a rising list. The common cases, newer or older messages, cost no sorting. */
export function addIndexes(list: readonly number[], added: readonly number[]): readonly number[] {
  const last = list.at(-1) ?? 0;
  if (added.length === 1 && Number(added[0]) > last) return [...list, ...added];
  if (Number(added.at(-1)) < Number(list[0]) && isRising(added)) return [...added, ...list];
  const known = new Set(list);
  const missing = added.filter((index) => !known.has(index));
  if (missing.length === 0) return list;
  const all = [...list, ...missing];
  return isRising(all) ? all : [...new Set(all)].sort((a, b) => a - b);
}
