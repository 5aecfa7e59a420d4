/** Reads what the code of a package exports. Any member can be missing or of a wrong type. */
import type { UrlInspector } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";

export type ModuleMethod = (receiver: unknown, args: readonly unknown[]) => unknown;

const isObject = (value: unknown): value is object => Object(value) === value;

/** Returns the default export of a converted ES module, and an empty object for no exports. */
export function moduleOf(exports: unknown): object {
  const value =
    isRecord(exports) && exports.__esModule && exports.default ? exports.default : exports;
  return isObject(value) ? value : {};
}

/** Returns a function that calls the method, or undefined if the module has none of that name. */
export function methodOf(module: object | undefined, name: string): ModuleMethod | undefined {
  const member: unknown = module && Reflect.get(module, name);
  if (typeof member !== "function") return undefined;
  return (receiver, args) => Reflect.apply(member, receiver, args);
}

/** Commands are a list of records, or functions by name. */
export function commandsOf(module: object): readonly Record<string, unknown>[] {
  const commands: unknown = Reflect.get(module, "commands");
  if (Array.isArray(commands)) return commands.filter(isRecord);
  if (!isRecord(commands)) return [];
  return Object.entries(commands).map(([name, func]) => ({ name, func }));
}

export function menuCreatorsOf(module: object): readonly Record<string, unknown>[] {
  const creators: unknown = Reflect.get(module, "contextMenuCreators");
  return Array.isArray(creators) ? creators.filter(isRecord) : [];
}

export type InspectorKind = "inspect" | "open";

/** @param test a function, a list of host names, a regular expression or its text */
function matchesUrl(test: unknown, url: string): boolean {
  const parsed = new URL(url);
  if (typeof test === "function") return Boolean(test(url, parsed));
  if (Array.isArray(test)) return test.includes(parsed.host);
  if (test instanceof Set) return test.has(parsed.host);
  if (typeof test === "string") return new RegExp(test, "i").test(url);
  // Unlike `test`, `search` also works with global expressions, which remember their position.
  return test instanceof RegExp && url.search(test) >= 0;
}

/** Throws the errors of the tests. */
export function findInspector(
  module: object,
  url: string,
  kind: InspectorKind,
): UrlInspector | undefined {
  const inspectors: unknown = Reflect.get(module, "urlInspectors");
  return [inspectors]
    .flat()
    .filter(isRecord)
    .find((inspector) => inspector[kind] && matchesUrl(inspector.test, url));
}
