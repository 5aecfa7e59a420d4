const isHidden = (name: string): boolean => name === "" || name.startsWith("$");

/**
 * The storable copy of a value: without functions and without fields that begin with "$". What
 * knows its own storable form (`toPlain`) gives that.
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
