/** Adds all elements to the first collection. If it is a set, it is changed. */
export function unionSets<T>(first: Iterable<T>, ...others: readonly Iterable<T>[]): Set<T> {
  const union = first instanceof Set ? first : new Set(first);
  for (const other of others) {
    for (const element of other) union.add(element);
  }
  return union;
}

type MaybeSet = ReadonlySet<unknown> | null | undefined;

export function isSameSet(a: MaybeSet, b: MaybeSet): boolean {
  if (!a || !b) return Boolean(a) === Boolean(b);
  return a.size === b.size && [...a].every((element) => b.has(element));
}
