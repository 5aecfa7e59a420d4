/**
 * The message indexes that a chat shows. They are ascending and have no gaps up to the newest
 * message.
 */

const DEFAULT_BEFORE = 20;
const MOST_MISSED = 100;

const countUp = (from: number, to: number): number[] =>
  Array.from({ length: Math.max(0, to - from + 1) }, (_, step) => from + step);

/**
 * Closes the gaps in a list. Only keeps a few indexes before the last gap, because the others can
 * be loaded again. Lists with fractional indexes don't change.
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
 * Returns the indexes between the list and the newest message after an offline period. Returns an
 * empty list if there are too many, or if the list is so short that the user can't have scrolled
 * back.
 */
export function listMissed(list: readonly number[], last: number): readonly number[] {
  const missed = last - (list.at(-1) ?? 0);
  const isJoined = list.length > DEFAULT_BEFORE && missed > 1 && missed <= MOST_MISSED;
  return isJoined && Number.isInteger(missed) ? countUp(last - missed + 1, last) : [];
}

const isRising = (list: readonly number[]): boolean =>
  list.every((index, at) => at === 0 || index > Number(list[at - 1]));

/**
 * Adds indexes to an ascending list. Doesn't sort in the common cases, which are only newer or only
 * older messages.
 */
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
