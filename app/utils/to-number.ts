/**
 * Returns 0 for what isn't a number, also for objects, because those with a field "valueOf" can't be
 * converted.
 */
export const toNumber = (value: unknown): number =>
  typeof value === "object" ? 0 : Number(value) || 0;
