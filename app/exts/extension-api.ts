/** Registry of everything that extension code may use, by dotted API name. */

import type { ExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";

/** Describes a value for the API documentation. */
export interface ExtensionAPIParam {
  readonly name?: string;
  readonly type: string;
  /** Type of the elements when `type` is "array". */
  readonly arrayType?: { readonly type: string };
  readonly required?: boolean;
  /** Begins with "~". */
  readonly defaultValue?: string;
}

/** What modules register. Only `name`, `type`, `level`, `func` and `data` have an effect on calls. */
export interface NewExtensionAPI extends ExtensionAPI {
  /** Name in the API object, if it differs from the last segment of `name`. */
  readonly lastName?: string;
  /** A text such as "id: number, options?: object" or a finished description. */
  readonly funcParams?: string | readonly unknown[] | object;
  readonly funcReturn?: string;
  readonly componentProps?: unknown;
  readonly libExports?: unknown;
}

export interface ExtensionAPIEntry {
  readonly name: string;
  readonly namePath: readonly string[];
  readonly type: NonNullable<ExtensionAPI["type"]>;
  /** Entries without a level are not part of any level pattern. */
  readonly level: number | undefined;
  readonly func: ExtensionAPI["func"];
  readonly data: unknown;
  readonly dependencies: ReadonlySet<string> | undefined;
  moduleName: string | undefined;
  readonly lastName: string | undefined;
  readonly funcParams: unknown;
  readonly dataType: ExtensionAPIParam | undefined;
  readonly funcReturn: ExtensionAPIParam | undefined;
  readonly componentProps: unknown;
  readonly libExports: unknown;
  readonly libExportAll: boolean | undefined;
}

/** All entries in registration order. */
const apiMap: Record<string, ExtensionAPIEntry> = Object.create(null);
const namesByModule = new Map<string, string>();
let size = 0;

declare global {
  var $apiMap: Readonly<Record<string, ExtensionAPIEntry>>;
}
globalThis.$apiMap = apiMap;

function parseParam(text: string): ExtensionAPIParam {
  const [declaration = "", ...defaults] = text.split("=");
  const [marked = "", type = "any"] = declaration.split(":").map((part) => part.trim());
  const mark = /[?!]$/.exec(marked)?.[0];
  const isOptional = mark === "?" || (!mark && (defaults.length > 0 || type.startsWith("...")));
  return {
    name: mark ? marked.slice(0, -1) : marked,
    ...(type.endsWith("[]") ? { type: "array", arrayType: { type: type.slice(0, -2) } } : { type }),
    ...((mark || isOptional) && { required: !isOptional }),
    ...(defaults.length > 0 && { defaultValue: `~${defaults.join("=").trim()}` }),
  };
}

const parseParams = (text: string): ExtensionAPIParam[] =>
  text
    .split(",")
    .filter((piece) => piece.trim())
    .map(parseParam);

function describeParams(params: NewExtensionAPI["funcParams"]): unknown {
  if (typeof params === "string") return parseParams(params);
  if (!Array.isArray(params)) return params;
  return params.map((param: unknown) => (isRecord(param) ? param : { type: param }));
}

function parseLevel(level: number | string | undefined): number | undefined {
  const number = typeof level === "string" ? Number.parseInt(level.replace(/^L/i, ""), 10) : level;
  return Number.isInteger(number) ? number : undefined;
}

const toList = (names: string | readonly string[]): readonly string[] =>
  typeof names === "string" ? names.split(",").map((name) => name.trim()) : names;

function createEntry(api: NewExtensionAPI): ExtensionAPIEntry {
  const [, name = api.name, level = api.level] = /^(.+)@L?(\d+)$/i.exec(api.name) ?? [];
  const { dependencies, dataType, funcReturn } = api;
  return {
    name,
    namePath: name.split("."),
    type: api.type ?? (api.func ? "func" : "data"),
    level: parseLevel(level),
    func: api.func,
    // Read each time, because the value can change, such as the current language.
    get data() {
      return api.data;
    },
    dependencies: dependencies === undefined ? undefined : new Set(toList(dependencies)),
    moduleName: undefined,
    lastName: api.lastName,
    funcParams: describeParams(api.funcParams),
    dataType: dataType ? parseParams(dataType)[0] : undefined,
    funcReturn: funcReturn ? parseParams(funcReturn)[0] : undefined,
    componentProps: api.componentProps,
    libExports: api.libExports,
    libExportAll: api.libExportAll,
  };
}

function register(api: NewExtensionAPI): void {
  const entry = createEntry(api);
  const { name, namePath } = entry;
  if (apiMap[name]) {
    throw new Error(`Register extension api failed, a api named "${name}" already exists.`);
  }
  apiMap[name] = entry;
  size += 1;
  const moduleName = api.moduleName === true ? namePath.at(-1) : api.moduleName;
  if (!moduleName) return;
  if (namesByModule.has(moduleName)) {
    throw new Error(
      `Register module for extension api "${name}" failed, a module named "${moduleName}" already exists.`,
    );
  }
  namesByModule.set(moduleName, name);
  entry.moduleName = moduleName;
}

/**
 * Adds entries. A name can end with its level: "im.getChat@L3". Throws if the name or the module
 * name is taken; in the second case the entry remains without a module name.
 */
export function registerExtensionAPI(apis: NewExtensionAPI | readonly NewExtensionAPI[]): void {
  for (const api of [apis].flat()) register(api);
}

/** Entries are never removed, so a result computed from the registry is valid for this size. */
export const getExtensionAPICount = (): number => size;

export const getExtensionAPI = (name: string): ExtensionAPIEntry | undefined => apiMap[name];

export const getAPINameByModuleName = (moduleName: string): string | undefined =>
  namesByModule.get(moduleName);

export function getExtensionAPIByModule(moduleName: string): ExtensionAPIEntry | undefined {
  const name = namesByModule.get(moduleName);
  return name === undefined ? undefined : apiMap[name];
}

export const getAllAPINameList = (): string[] => Object.keys(apiMap);

/**
 * Patterns are "@L3" (levels 0 to 3), "@L3!" (only level 3) or the beginning of a name, such as "im"
 * for "im.getChat".
 */
function createMatcher(pattern: string): (name: string) => boolean {
  const [, digits, only] = /^@L(\d+)(!?)$/i.exec(pattern) ?? [];
  if (digits === undefined) return (name) => name === pattern || name.startsWith(`${pattern}.`);
  const limit = Number(digits);
  return (name) => {
    const level = apiMap[name]?.level;
    return level !== undefined && (only ? level === limit : level <= limit);
  };
}

export const getExtensionAPINameList = (pattern: string): string[] =>
  getAllAPINameList().filter(createMatcher(pattern));

type PermissionList = readonly string[] | null | undefined;

const isRemoval = (item: string): boolean => item.startsWith("-");

const trimItems = (permissions: PermissionList): string[] =>
  (permissions ?? []).map((item) => item.trim());

/** Whether the list has an item such as "-members" that applies to the name. */
export const isRemovedByPermissions = (permissions: PermissionList, name: string): boolean =>
  trimItems(permissions).some((item) => isRemoval(item) && createMatcher(item.slice(1))(name));

/**
 * Returns the names that a permission list grants.
 *
 * @param withL0 adds the entries of level 0, which all extensions may use
 */
export function getExtensionAPINameSetByPermissions(
  permissions: PermissionList,
  withL0 = true,
): Set<string> {
  const items = trimItems(permissions);
  const granted = items.filter((item) => !isRemoval(item));
  const names = new Set([...(withL0 ? ["@L0"] : []), ...granted].flatMap(getExtensionAPINameList));
  for (const item of items.filter(isRemoval)) {
    for (const name of getExtensionAPINameList(item.slice(1))) names.delete(name);
  }
  return names;
}
