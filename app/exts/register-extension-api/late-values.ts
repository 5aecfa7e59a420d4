/**
 * Libraries, components and views for extensions. They are large, and most clients run no extension
 * that needs them. So their names are always known, but they are only loaded on request.
 */
import type { NewExtensionAPI } from "@/exts/extension-api";
import type { CheckedExtension } from "@/exts/exts-runtime";
import { getExtensionPermissions } from "@/exts/vext/permissions";

export interface LateAPI extends Omit<NewExtensionAPI, "func" | "data"> {
  load(): unknown;
}

interface LateValue extends Pick<LateAPI, "load"> {
  value?: unknown;
  isLoaded?: boolean;
  loading?: Promise<void> | undefined;
}

/** For entries that render something. */
export const draws = { dependencies: "nodeModules.react, window.document" };

const lateValues = new Map<string, LateValue>();

/** Describes an API entry whose value is undefined until it is loaded. */
export function createLateEntry({ load, ...api }: LateAPI): NewExtensionAPI {
  const late: LateValue = { load };
  lateValues.set(api.name, late);
  return {
    ...api,
    get data() {
      return late.value;
    },
  };
}

async function fill(name: string, late: LateValue): Promise<void> {
  try {
    late.value = await late.load();
    late.isLoaded = true;
  } catch (error) {
    late.loading = undefined;
    console.error(`Extensions can't use "${name}", because it can't be loaded.`, error);
  }
}

/**
 * Loads all values that an extension may use. Must be called before its code runs. Returns undefined
 * if they are already there.
 */
export function loadExtensionAPIs(extension: CheckedExtension): Promise<unknown> | undefined {
  const names = extension.buildIn ? undefined : (getExtensionPermissions(extension) ?? new Set());
  const needed = [...lateValues].filter(
    ([name, { isLoaded }]) => !isLoaded && (!names || names.has(name)),
  );
  if (needed.length === 0) return undefined;
  return Promise.all(
    needed.map(([name, late]) => {
      late.loading ??= fill(name, late);
      return late.loading;
    }),
  );
}
