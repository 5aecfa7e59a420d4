/** Settings that belong to this machine and are never sent to the server. */
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";

const STORE_KEY = "LOCAL_SETTINGS";

type LocalSettings = Record<string, unknown>;

export function getAllLocalConfig(): LocalSettings {
  const settings = getStoreItem(STORE_KEY, {});
  if (isRecord(settings)) return settings;
  console.warn("The settings of this machine are damaged and start anew.", settings);
  return {};
}

/** The setting, or nothing when it is missing or stands for "no". */
export const getLocalConfig = (key: string): unknown => getAllLocalConfig()[key] || undefined;

/** Throws when the storage is full. */
export function setLocalConfig(key: string, value: unknown): void;
export function setLocalConfig(settings: Readonly<LocalSettings>): void;
export function setLocalConfig(keyOrSettings: string | LocalSettings, value?: unknown): void {
  const changes = typeof keyOrSettings === "string" ? { [keyOrSettings]: value } : keyOrSettings;
  setStoreItem(STORE_KEY, { ...getAllLocalConfig(), ...changes });
}

/** For what only spares people a step, such as sizes: a full storage keeps nobody from working. */
export function rememberLocalConfig(key: string, value: unknown): void {
  try {
    setLocalConfig(key, value);
  } catch (error) {
    console.warn(`"${key}" could not be saved on this machine.`, error);
  }
}

export function removeLocalConfig(key: string): void {
  const { [key]: removed, ...others } = getAllLocalConfig();
  if (removed !== undefined) setStoreItem(STORE_KEY, others);
}
