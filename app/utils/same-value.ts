const isObject = (value: unknown): value is object => typeof value === "object" && value !== null;

/** A field without a value and a missing one are the same. */
const fieldsOf = (value: object): [string, unknown][] =>
  Object.entries(value).filter(([, field]) => field !== undefined);

/** Whether two values would be the same in a database. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (!isObject(a) || !isObject(b) || a.constructor !== b.constructor) return false;
  if (a instanceof Set && b instanceof Set) {
    return a.size === b.size && [...a].every((element) => b.has(element));
  }
  if (a instanceof Date || a instanceof Map) return false;
  const fields = fieldsOf(a);
  return (
    fields.length === fieldsOf(b).length &&
    fields.every(([name, field]) => isSameValue(field, Reflect.get(b, name)))
  );
}
