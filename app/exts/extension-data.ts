/** What the client stores about an extension, beside the package's own manifest. */
import { isRecord } from "@/utils/is-record";

export interface ExtensionData {
  /** In milliseconds, as are all times here. */
  installTime?: number;
  updateTime?: number;
  disabled?: boolean;
  /** The package's folder. */
  localPath?: string;
  /** Runs in place in a developer's folder. */
  isDev?: boolean;
  /** Provided by the company's server. */
  remote?: boolean;
  remoteLoaded?: boolean;
  loadRemoteFailed?: boolean;
  serverData?: unknown;
  /** Path of the downloaded archive. */
  remoteCachePath?: string;
  /** From 0 to 1. */
  downloadProgress?: number;
  pinnedOnMenu?: boolean;
  pinnedOnMenuOrder?: number;
  noticeCount?: number;
  /** Identifies the user to whom `noticeCount` belongs. */
  noticeAccount?: string;
  appBackColor?: string;
  appHeaderStyle?: unknown;
}

type Kind = "number" | "boolean" | "string" | "any";

/** Choices of the user and times. They are restored from the extension's settings. */
const CHOICES: readonly (readonly [keyof ExtensionData, Kind])[] = [
  ["installTime", "number"],
  ["updateTime", "number"],
  ["disabled", "boolean"],
  ["pinnedOnMenu", "boolean"],
  ["pinnedOnMenuOrder", "number"],
  ["noticeCount", "number"],
  ["noticeAccount", "string"],
  ["appBackColor", "string"],
  ["appHeaderStyle", "any"],
];

/**
 * Where a package lies and comes from. Extension code could have written the settings, and
 * uninstalling deletes the folder, so these are only read from the list of installed extensions.
 */
const ORIGIN: readonly (readonly [keyof ExtensionData, Kind])[] = [
  ["localPath", "string"],
  ["isDev", "boolean"],
  ["remote", "boolean"],
  ["remoteCachePath", "string"],
];

/** Only valid while the page is open. */
const MOMENTARY: readonly (readonly [keyof ExtensionData, Kind])[] = [
  ["remoteLoaded", "boolean"],
  ["loadRemoteFailed", "boolean"],
  ["serverData", "any"],
  ["downloadProgress", "number"],
];

function pick(
  source: unknown,
  members: readonly (readonly [keyof ExtensionData, Kind])[],
): ExtensionData {
  const data: ExtensionData = {};
  if (!isRecord(source)) return data;
  for (const [name, kind] of members) {
    const value = source[name];
    const isValid = kind === "any" ? value !== undefined : typeof value === kind;
    if (isValid) Reflect.set(data, name, value);
  }
  return data;
}

/** Returns the known members, without those of a wrong type. */
export const readExtensionData = (source: unknown): ExtensionData =>
  pick(source, [...CHOICES, ...ORIGIN, ...MOMENTARY]);

export const choicesOf = (source: unknown): ExtensionData => pick(source, CHOICES);

export const storableDataOf = (source: unknown): ExtensionData =>
  pick(source, [...CHOICES, ...ORIGIN]);
