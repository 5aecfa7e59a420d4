/** What extension code gets from the client: `require` and the API object `Vext`. */
import {
  type ExtensionAPIEntry,
  getAllAPINameList,
  getAPINameByModuleName,
  getExtensionAPI,
} from "@/exts/extension-api";
import { type CheckedExtension, getExtsRuntime } from "@/exts/exts-runtime";
import { refuseExtension } from "@/utils/extension-runtime";
import { checkExtensionAPIPermission } from "./permissions";

const findExtension = (name: string): CheckedExtension | undefined =>
  getExtsRuntime()?.exts.getExt(name);

function getRefusal(
  extension: CheckedExtension,
  api: string,
  entry: ExtensionAPIEntry | undefined,
): string | undefined {
  const { name } = extension;
  if (!entry) return `Cannot found api named "${api}" for extension "${name}".`;
  const failure = `Call extension api "${api}" failed, because the extension "${name}"`;
  if (entry.type === "host") return `${failure}  api is system hosting.`;
  if (checkExtensionAPIPermission(extension, api)) return undefined;
  return `${failure} has not permission to access the api.`;
}

/** Calls an API entry, or returns its value. Throws if the extension may not use it. */
export function callExtensionAPI(name: string, api: string, ...args: readonly unknown[]): unknown {
  const extension = findExtension(name);
  if (!extension) {
    const message = `Call extension api "${api}" failed, because the extension "${name}" not found.`;
    throw refuseExtension(name, message, { args });
  }
  const entry = getExtensionAPI(api);
  const refusal = getRefusal(extension, api, entry);
  if (refusal !== undefined) {
    const error = refuseExtension(name, refusal, { args });
    extension.addAccountError(`callExtensionAPI('${api}')`, error);
    throw error;
  }
  return entry?.func ? Reflect.apply(entry.func, extension.proxy, args) : entry?.data;
}

const isObject = (value: unknown): value is object =>
  (typeof value === "object" && value !== null) || typeof value === "function";

/** Returns the nested object at a path. Undefined if the path leads through the value of an entry. */
function openPath(root: object, path: readonly string[]): object | undefined {
  let node = root;
  for (const segment of path) {
    const member = Object.getOwnPropertyDescriptor(node, segment);
    if (member?.get) return undefined;
    const next: unknown = member?.value ?? {};
    if (!isObject(next)) return undefined;
    if (!member) Object.defineProperty(node, segment, { value: next, enumerable: true });
    node = next;
  }
  return node;
}

/** Creates the object `Vext`, with a member for each entry that is registered by now. */
export function createExtensionAPIObject(extension: string): object {
  const root = {
    call: (api: string, ...args: readonly unknown[]) => callExtensionAPI(extension, api, ...args),
    checkPermission: (api: string) => checkExtensionAPIPermission(extension, api),
  };
  for (const name of getAllAPINameList()) {
    const entry = getExtensionAPI(name);
    if (!entry || entry.type === "host") continue;
    const { namePath, type, func, lastName = namePath.at(-1) ?? name } = entry;
    const parent = openPath(root, namePath.slice(0, -1));
    if (!parent || Object.hasOwn(parent, lastName)) continue;
    const call = (...args: readonly unknown[]) => callExtensionAPI(extension, name, ...args);
    const member = type === "func" && func ? { value: call } : { get: () => call() };
    Object.defineProperty(parent, lastName, { ...member, enumerable: true });
  }
  return root;
}

const apiObjects = new WeakMap<CheckedExtension, object>();

export function getExtensionAPIObject(extension: CheckedExtension): object {
  const object = apiObjects.get(extension) ?? createExtensionAPIObject(extension.name);
  apiObjects.set(extension, object);
  return object;
}

const WHOLE_API = new Set(["vext", "vext/", "vext/*", "vext/all"]);

/**
 * The `require` of extension code. Returns the value of an API entry by its module name or by its
 * path ("vext/im/getChat"), and undefined for unknown modules.
 */
export function extensionRequire(
  extensionOrName: string | CheckedExtension,
  moduleName: string,
): unknown {
  const extension =
    typeof extensionOrName === "string" ? findExtension(extensionOrName) : extensionOrName;
  if (!extension) {
    throw new Error(`Cannot get extension "${extensionOrName}" on require from "${moduleName}".`);
  }
  const api = getAPINameByModuleName(moduleName);
  if (api !== undefined) return callExtensionAPI(extension.name, api);
  if (WHOLE_API.has(moduleName)) return getExtensionAPIObject(extension);
  const [library, ...path] = moduleName.split("/").filter(Boolean);
  if (library !== "vext") return undefined;
  const name = path.join(".");
  if (getExtensionAPI(name)) return callExtensionAPI(extension.name, name);
  return path.reduce<unknown>(
    (value, part) => (isObject(value) ? Reflect.get(value, part) : undefined),
    getExtensionAPIObject(extension),
  );
}

Object.assign(globalThis, { extensionRequire });
