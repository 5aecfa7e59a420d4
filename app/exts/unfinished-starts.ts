/**
 * Saves which packages are being started. If the window hangs then, twice in a row, they stay off.
 * Otherwise nobody could reach the list of extensions.
 */
import { delay } from "@/utils/delay";
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";

interface StartingPackage {
  readonly name: string;
  readonly version: string | undefined;
  /** Identifies the version of a package from the server. */
  readonly md5: string | undefined;
}

const KEY = "EXTENSIONS::starting";
/** Time until a start counts as finished, in milliseconds. The first tasks of the code may hang, too. */
const TRIAL = 1000;
/** Added to the version the first time, because somebody may just have ended the client. */
const DOUBT = "?";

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

/** Whether the window hung the last two times this version was started. */
export const hasUnfinishedStart = (extension: StartingPackage): boolean =>
  getUnfinished()[extension.name] === versionOf(extension);

/** Lets a package start again, because the user wants it. */
export function forgetUnfinishedStart({ name }: StartingPackage): void {
  if (getUnfinished()[name] === undefined) return;
  unfinished = { ...getUnfinished(), [name]: undefined };
  save(name);
}

/** Whether the window hung the last time this version was started, but not the time before. */
const isInDoubt = (extension: StartingPackage): boolean =>
  getUnfinished()[extension.name] === versionOf(extension) + DOUBT;

/** Resolves when the latest start counts as finished. */
let latestStart: Promise<void> | undefined;

/** Packages in doubt start one after the other, so that only the one that hangs stays off. */
export async function waitForTurn(extension: StartingPackage): Promise<void> {
  if (isInDoubt(extension)) await latestStart;
}

/** Must be called before the code of a package runs. */
export function noteStart(extension: StartingPackage): void {
  const { name } = extension;
  const version = versionOf(extension);
  save(name, isInDoubt(extension) ? version : version + DOUBT);
  latestStart = delay(TRIAL).then(() => save(name));
}
