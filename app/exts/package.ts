/** Reads package manifests. Others write them, so any member can be missing or of a wrong type. */
import { getStringFromObject } from "@/core/lang";
import fuid from "@/utils/fuid";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import { limitName } from "@/utils/string-helper";

export type ExtensionPackage = Record<string, unknown>;

export const ExtensionTypes = { app: "app", theme: "theme", plugin: "plugin" } as const;
export type ExtensionType = keyof typeof ExtensionTypes;

export const isExtensionType = (value: unknown): value is ExtensionType =>
  typeof value === "string" && Object.hasOwn(ExtensionTypes, value);

/** Returns undefined for other values and for an empty text. */
export const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" ? value : undefined;

/** Returns a text that can be shown, or undefined. */
const shownTextOf = (value: unknown): string | undefined => {
  const text = textOf(value);
  return text && limitName(text);
};

/** Returns the text for the current language from a text or texts by language. */
export function localizedTextOf(value: unknown): string | undefined {
  if (!isRecord(value)) return shownTextOf(value);
  const texts = Object.entries(value).filter(
    (entry): entry is [string, string] => typeof entry[1] === "string",
  );
  return shownTextOf(getStringFromObject(Object.fromEntries(texts)));
}

/** Returns the name of a person or company that is described by a text or a record. */
export const nameOf = (value: unknown): string | undefined =>
  shownTextOf(isRecord(value) ? value.name : value);

export interface ReadPackage {
  readonly pkg: ExtensionPackage;
  /** Faults of the manifest, each with the name of its member. */
  readonly faults: readonly (readonly [name: string, message: string])[];
}

/**
 * Returns a copy of a manifest with a valid type and name. The members of its "vext" section take
 * precedence over the others.
 */
export function initPkg({ vext, ...others }: ExtensionPackage): ReadPackage {
  const pkg: ExtensionPackage = { ...others, ...(isRecord(vext) ? vext : {}) };
  const faults: [string, string][] = [];
  if (!isExtensionType(pkg.type)) {
    faults.push(["type", `Unknown extension type (${pkg.type}), set to ‘plugin’ temporarily.`]);
    pkg.type = ExtensionTypes.plugin;
  }
  const name = textOf(pkg.name);
  if (!name || !/[\w-]/.test(name)) {
    // The next version of the package must get the same one.
    const safeName = name ? md5(name) : fuid();
    faults.push([
      "name",
      `Extension name(${pkg.name}) is not valid, use random name '${safeName}'.`,
    ]);
    // Kept in the package, so that a stored extension has the same name after a restart.
    pkg.name = safeName;
    pkg.displayName ??= name;
  }
  if (!textOf(pkg.version)) faults.push(["version", "Extension version not set."]);
  return { pkg, faults };
}

/** Everything else is reached through these apps of the client. */
const RESERVED_NAMES: readonly unknown[] = ["home", "extensions"];

/** Whether an installed package has taken a name that only the client may use. */
export const hasReservedName = ({ name, buildIn }: ExtensionPackage): boolean =>
  !buildIn && RESERVED_NAMES.includes(name);

/**
 * The name of an extension in the registry. A package with a reserved name gets another one there, so
 * that it can be uninstalled.
 */
export const registeredNameOf = (pkg: ExtensionPackage): string =>
  hasReservedName(pkg) ? `${pkg.name} (refused)` : String(pkg.name);

/** Removes the mark of a built-in package, which grants all permissions. */
export function withoutBuildIn({ buildIn: _, ...manifest }: ExtensionPackage): ExtensionPackage {
  if (!isRecord(manifest.vext)) return manifest;
  const { buildIn: _hidden, ...vext } = manifest.vext;
  return { ...manifest, vext };
}
