/**
 * Saves which package is being started. If its code never ends, the window hangs, so the package stays
 * off after the next start of the client. Otherwise nobody could reach the list of extensions.
 */
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";

interface StartingPackage {
  readonly name: string;
  readonly version: string | undefined;
  /** Identifies the version of a package from the server. */
  readonly md5: string | undefined;
}

const KEY = "EXTENSIONS::starting";

const versionOf = ({ version = "", md5 = version }: StartingPackage): string => md5;

/** Other windows start packages, too, so this is read anew before each change. */
function readVersions(): Record<string, unknown> {
  const versions = getStoreItem(KEY);
  return isRecord(versions) ? versions : {};
}

/** The versions that an earlier page has never finished to start, by name. */
let unfinished: Record<string, unknown> | undefined;

function getUnfinished(): Record<string, unknown> {
  unfinished ??= readVersions();
  return unfinished;
}

function save(name: string, version?: string): void {
  try {
    // An undefined member isn't stored.
    setStoreItem(KEY, { ...readVersions(), [name]: version });
  } catch (error) {
    console.warn("The package that is being started could not be saved.", error);
  }
}

/** Whether the client hung the last time this version was started. */
export const hasUnfinishedStart = (extension: StartingPackage): boolean =>
  getUnfinished()[extension.name] === versionOf(extension);

/** Lets a package start again, because the user wants it. */
export function forgetUnfinishedStart({ name }: StartingPackage): void {
  if (getUnfinished()[name] === undefined) return;
  unfinished = { ...getUnfinished(), [name]: undefined };
  save(name);
}

/** Runs a part of a package's start. */
export function noteStart<Result>(extension: StartingPackage, run: () => Result): Result {
  getUnfinished();
  save(extension.name, versionOf(extension));
  try {
    return run();
  } finally {
    save(extension.name);
  }
}
