import "./console-style";
import { maskSecrets } from "./mask-secrets";

const MAX_ENTRIES = 20;
const MAX_DEPTH = 3;

const isPlainRecord = (value: object): boolean => {
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
};

function nameObject(value: object): string {
  const marks = ["gid", "id", "name", "account", "type"].flatMap((field) => {
    const mark: unknown = Reflect.get(value, field);
    return typeof mark === "string" || typeof mark === "number" ? [`${field}: ${mark}`] : [];
  });
  return `${value.constructor?.name ?? "Object"}(${marks.slice(0, 2).join(", ")})`;
}

function shorten(value: unknown, depth: number): unknown {
  if (typeof value === "function") return `function ${value.name}`;
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Error) return value.stack ?? String(value);
  const isList = Array.isArray(value);
  if (!isList && !isPlainRecord(value)) return nameObject(value);
  if (depth === 0) return isList ? `list of ${value.length}` : "record";
  if (isList) {
    const shown = value.slice(0, MAX_ENTRIES).map((element) => shorten(element, depth - 1));
    return value.length > MAX_ENTRIES ? [...shown, `${value.length - MAX_ENTRIES} more`] : shown;
  }
  return Object.fromEntries(
    Object.entries(value)
      .slice(0, MAX_ENTRIES)
      .map(([name, member]) => [name, shorten(member, depth - 1)]),
  );
}

/**
 * Returns a short copy of a value for the console, without secrets. Logged objects would stay in
 * memory while a debugger is attached.
 */
export function briefForLog(value: unknown): unknown {
  try {
    return maskSecrets(shorten(value, MAX_DEPTH));
  } catch (error) {
    // Some objects throw when read, such as windows of another origin.
    return `unreadable: ${error}`;
  }
}
