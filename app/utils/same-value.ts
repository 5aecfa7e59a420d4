const isObject = (value: unknown): value is object => typeof value === "object" && value !== null;

/** Returns the fields of an object. Undefined fields count as missing. */
const fieldsOf = (value: object): [string, unknown][] =>
  Object.entries(value).filter(([, field]) => field !== undefined);

/** Returns whether two values are equal when stored in a database. */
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
