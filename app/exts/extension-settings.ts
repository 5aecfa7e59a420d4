/**
 * The settings of each extension in local storage. Several windows share them, so they are read
 * anew each time.
 */
import { isRecord } from "@/utils/is-record";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";

/** Holds the extension's stored data. Extension code can neither read nor write it. */
export const DATA_KEY = "_data";

export type ExtensionSettings = Record<string, unknown>;

export const settingsKeyOf = (name: string): string => `EXTENSION::${name}::config`;

export function readSettings(name: string): ExtensionSettings {
  const settings = getStoreItem(settingsKeyOf(name));
  return isRecord(settings) ? settings : {};
}

export const changeSettings = (name: string, changes: ExtensionSettings): void =>
  setStoreItem(settingsKeyOf(name), { ...readSettings(name), ...changes });

export const deleteSettings = (name: string): void => removeStoreItem(settingsKeyOf(name));

export function withoutData({ [DATA_KEY]: _, ...settings }: ExtensionSettings): ExtensionSettings {
  return settings;
}
