const isHidden = (name: string): boolean => name === "" || name.startsWith("$");

/**
 * Returns a copy that can be stored, without functions and fields that begin with "$". Objects with
 * a `toPlain` method provide their own copy.
 */
export default function plain(value: unknown): unknown {
  if (typeof value === "function") return undefined;
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(plain);
  if ("toPlain" in value && typeof value.toPlain === "function") return value.toPlain();
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name, field]) => !isHidden(name) && typeof field !== "function")
      .map(([name, field]) => [name, plain(field)]),
  );
}
