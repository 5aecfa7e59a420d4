/** Settings of this computer, which aren't sent to the server. */
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";

const STORE_KEY = "LOCAL_SETTINGS";

type LocalSettings = Record<string, unknown>;

export function getAllLocalConfig(): LocalSettings {
  const settings = getStoreItem(STORE_KEY, {});
  if (isRecord(settings)) return settings;
  console.warn("The local settings are damaged and have been reset.", settings);
  return {};
}

/** Returns a setting, or undefined if it is missing or falsy. */
export const getLocalConfig = (key: string): unknown => getAllLocalConfig()[key] || undefined;

/** Throws an error if the storage is full. */
export function setLocalConfig(key: string, value: unknown): void;
export function setLocalConfig(settings: Readonly<LocalSettings>): void;
export function setLocalConfig(keyOrSettings: string | LocalSettings, value?: unknown): void {
  const changes = typeof keyOrSettings === "string" ? { [keyOrSettings]: value } : keyOrSettings;
  setStoreItem(STORE_KEY, { ...getAllLocalConfig(), ...changes });
}

/** For settings that aren't essential, such as sizes. Errors are only logged. */
export function rememberLocalConfig(key: string, value: unknown): void {
  try {
    setLocalConfig(key, value);
  } catch (error) {
    console.warn(`"${key}" could not be saved on this computer.`, error);
  }
}

export function removeLocalConfig(key: string): void {
  const { [key]: removed, ...others } = getAllLocalConfig();
  if (removed !== undefined) setStoreItem(STORE_KEY, others);
}
