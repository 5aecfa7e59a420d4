import { connectExtensionRuntime, type ExtensionAPI } from "@/utils/extension-runtime";

/** Modules register their operations only once, with the first runtime. */
const apis = new Map<string, ExtensionAPI>();

/**
 * Replaces the extension runtime in tests. Returns a function that runs an operation as an
 * extension with the given permissions.
 */
export function connectExtensions(granted: ReadonlySet<string>) {
  connectExtensionRuntime({
    registerExtensionAPI: (api) => {
      for (const each of [api].flat() as ExtensionAPI[]) apis.set(each.name, each);
    },
    checkExtensionAPIPermission: (_, api) => granted.has(api),
    exts: { getExt: (name) => ({ name }) },
  });
  return (extension: string, api: string, ...args: unknown[]): unknown => {
    const { func } = apis.get(api) ?? {};
    if (!func) throw new Error(`Nobody offers "${api}".`);
    return Reflect.apply(func, { name: extension }, args);
  };
}
