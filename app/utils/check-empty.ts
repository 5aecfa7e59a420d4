/**
 * Type guards that tell missing or empty values from usable ones.
 */
export const isNullish = (value: unknown): value is null | undefined =>
  value === null || value === undefined;

export const isEmptyString = (value: unknown): value is "" | null | undefined =>
  isNullish(value) || value === "";

/**
 * Not the opposite of `isEmptyString`: the number 0 fails both checks.
 */
export const isNotEmptyString = (value: unknown): value is string =>
  typeof value === "string" && value !== "";

export const isNotEmptyArray = (value: unknown): value is readonly unknown[] =>
  Array.isArray(value) && value.length > 0;
