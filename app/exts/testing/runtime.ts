import { connectExtsRuntime } from "@/exts/exts-runtime";

/**
 * Replaces the code loader and the permission checks in tests. `modules` has the exports of main
 * files by path; functions are called and can throw.
 */
export function connectTestRuntime(modules: Record<string, object | (() => object)> = {}) {
  const refused = new Set<string>();
  const calls: unknown[][] = [];
  connectExtsRuntime({
    registerExtensionAPI: () => undefined,
    checkExtensionAPIPermission: (_, api) => !refused.has(api),
    exts: { getExt: () => undefined },
    evalCodeFromFile(_, path) {
      const module = modules[path];
      return typeof module === "function" ? module() : module;
    },
    callExtensionAPI(_, api, ...args) {
      calls.push([api, ...args]);
      return `${api} ${calls.length}`;
    },
  });
  return { modules, refused, calls };
}
