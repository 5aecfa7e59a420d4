import { DEBUG_V } from "./debug";

/** Puts a single value into a list. */
export const toList = <T>(value: T | readonly T[]): readonly T[] =>
  Array.isArray(value) ? value : [value as T];

/** Returns the index after the last element that isn't larger. */
function placeOf(list: readonly number[], value: number): number {
  let [low, high] = [0, list.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (Number(list[middle]) > value) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Inserts values into a sorted list without duplicates. Changes the list. */
export function mergeOrderedItem(list: number[], values: number | readonly number[]): number[] {
  for (const value of typeof values === "number" ? [values] : values) {
    const place = placeOf(list, value);
    if (place === 0 || list[place - 1] !== value) list.splice(place, 0, value);
  }
  return list;
}

type MaybeList = readonly unknown[] | null | undefined;

export function isDiffList(a: MaybeList, b: MaybeList): boolean {
  if (!a || !b) return Boolean(a) !== Boolean(b);
  return a.length !== b.length || a.some((element, index) => element !== b[index]);
}

/** Returns all integers between two numbers, including both. */
export function generateContinuousList(from: number, to: number, increment = false): number[] {
  const [first, last] = [Math.floor(from), Math.floor(to)];
  const description = `from ${first}, to ${last}, increment ${increment}`;
  if (increment ? first > last : first < last) {
    throw new Error(`ILLEGAL_ARGUMENTS: from ${first} to ${last}, increment ${increment}`);
  }
  const step = increment ? 1 : -1;
  const list = Array.from(
    { length: Math.abs(last - first) + 1 },
    (_, index) => first + index * step,
  );
  if (DEBUG_V) {
    console.collapse("List helper", "grayBg", "generate list", "grayPale");
    console.log(`list info: ${description}`);
    console.trace(list);
    console.groupEnd();
  }
  return list;
}

/** Compares lists of numbers for sorting. The first difference decides. */
export const compareNumbers = (a: readonly number[], b: readonly number[]): number =>
  a.reduce((result, value, index) => result || value - (b[index] ?? 0), 0);
