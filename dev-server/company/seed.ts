/**
 * Hashes its arguments to a number from 0 to 2³²−1. It replaces random numbers, so that a seed
 * always gives the same company.
 */
export function mix(...parts: readonly number[]): number {
  let hash = 0x9e3779b9;
  for (const part of parts) {
    hash = Math.imul(hash ^ (part | 0), 0x85ebca6b);
    hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
    hash ^= hash >>> 16;
  }
  return hash >>> 0;
}

export function pick<T>(list: readonly T[], ...parts: readonly number[]): T {
  const chosen = list[mix(...parts) % list.length];
  if (chosen === undefined) throw new Error("nothing to pick from");
  return chosen;
}
