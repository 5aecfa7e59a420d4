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
  loading?: Promise<void> | undefined;
}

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
  } catch (error) {
    late.loading = undefined;
    console.error(`Extensions can't use "${name}", because it can't be loaded.`, error);
  }
}

/** Loads all values that an extension may use. Must be called before its code runs. */
export async function loadExtensionAPIs(extension: CheckedExtension): Promise<void> {
  const names = extension.buildIn ? undefined : (getExtensionPermissions(extension) ?? new Set());
  await Promise.all(
    [...lateValues].map(([name, late]) => {
      if (names && !names.has(name)) return undefined;
      late.loading ??= fill(name, late);
      return late.loading;
    }),
  );
}
