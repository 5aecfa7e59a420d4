/** The extensions that the user has installed, in local storage. */
import config from "@/config";
import { CodedError } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";
import type { Extension } from "./base-extension";
import { tryCreateExtension } from "./extension";
import { registeredNameOf } from "./package";

export type ExtensionChangeKind = "update" | "add" | "upsert" | "remove";

export type ExtensionChangeListener = (
  extensions: Extension | readonly Extension[],
  kind: ExtensionChangeKind,
) => void;

const STORE_KEY = "EXTENSIONS::database";

let installed: readonly Extension[] | undefined;
let notify: ExtensionChangeListener = () => undefined;

/** Whether this client lets users install extensions. */
export const areLocalExtensionsEnabled = (): boolean => {
  const enabled = config.system["localExtensions.enabled"];
  return enabled === true || enabled === "debug";
};

/** Several windows change the list, so it is read anew before each change. */
function readEntries(): readonly unknown[] {
  const entries = getStoreItem(STORE_KEY);
  return Array.isArray(entries) ? entries : [];
}

const isEntryOf =
  (name: string) =>
  (entry: unknown): boolean =>
    isRecord(entry) && isRecord(entry.pkg) && registeredNameOf(entry.pkg) === name;

export function getInstalledExtensions(): readonly Extension[] {
  installed ??= readEntries().flatMap((entry) => tryCreateExtension(entry) ?? []);
  return installed;
}

export const getIndexOfInstallExtension = (name: string): number =>
  getInstalledExtensions().findIndex((extension) => extension.name === name);

export const getInstalledExtension = (name: string): Extension | undefined =>
  getInstalledExtensions().find((extension) => extension.name === name);

/** Writes the current state of all installed extensions. Entries of other windows are kept. */
export function saveExtensionsToStore(): void {
  const records = getInstalledExtensions();
  const entries = readEntries().map(
    (entry) => records.find(({ name }) => isEntryOf(name)(entry))?.storeData ?? entry,
  );
  setStoreItem(STORE_KEY, entries);
}

/** Replaces the entry of an extension, or appends it. */
function writeEntry(extension: Extension): void {
  const entries = readEntries();
  const index = entries.findIndex(isEntryOf(extension.name));
  const { storeData } = extension;
  setStoreItem(STORE_KEY, index < 0 ? [...entries, storeData] : entries.with(index, storeData));
}

/** Returns an installed extension, also if another window has installed it since the start. */
export function findInstalledExtension(name: string): Extension | undefined {
  const entry = readEntries().find(isEntryOf(name));
  return getInstalledExtension(name) ?? (entry ? tryCreateExtension(entry) : undefined);
}

/**
 * Adds an extension, or replaces the one of the same name.
 *
 * @param override without it, the promise is rejected if the name exists
 */
export async function saveInstalledExtension(
  extension: Extension,
  override = false,
  beforeSave?: ((extension: Extension) => void) | null,
  afterSave?: ((extension: Extension) => void) | null,
): Promise<Extension> {
  // The server's list decides which of its extensions exist.
  if (extension.isRemote) {
    notify(extension, "update");
    return extension;
  }
  const earlier = findInstalledExtension(extension.name);
  if (earlier && !override) throw codedError("EXT_NAME_ALREADY_INSTALLED");
  if (earlier) {
    extension.data = { ...earlier.data, ...extension.data };
    extension.updateTime = Date.now();
  } else {
    extension.installTime ??= Date.now();
  }
  beforeSave?.(extension);
  // If the storage is full, the extension must not seem installed.
  extension.saveData();
  writeEntry(extension);
  const extensions = getInstalledExtensions();
  const index = getIndexOfInstallExtension(extension.name);
  installed = index < 0 ? [...extensions, extension] : extensions.with(index, extension);
  notify(extension, earlier ? "update" : "add");
  afterSave?.(extension);
  return extension;
}

/** The code is also the message, by which the language table is searched. */
const codedError = (code: string): CodedError => new CodedError(code, code);

export async function removeInstalledExtensionByName(name: string): Promise<Extension> {
  const extension = getInstalledExtension(name);
  if (!extension) throw codedError("EXT_NOT_FOUND");
  const isRemoved = isEntryOf(name);
  setStoreItem(
    STORE_KEY,
    readEntries().filter((entry) => !isRemoved(entry)),
  );
  installed = getInstalledExtensions().filter((other) => other !== extension);
  notify(extension, "remove");
  return extension;
}

export const removeInstalledExtension = ({ name }: Extension): Promise<Extension> =>
  removeInstalledExtensionByName(name);

/** Sets the only listener, which is called after each change. */
export function setInstalledExtensionChangeListener(listener: ExtensionChangeListener): void {
  notify = listener;
}

/** Saves an extension's state, for example after it was switched off or pinned. */
export function saveExtensionData(extension: Extension): void {
  extension.saveData();
  notify(extension, "update");
}

export default {
  get installs() {
    return getInstalledExtensions();
  },
  getInstall: getInstalledExtension,
  saveInstall: saveInstalledExtension,
  removeInstall: removeInstalledExtension,
  removeInstallByName: removeInstalledExtensionByName,
  setOnChangeListener: setInstalledExtensionChangeListener,
};
