/**
 * Saves which packages are being started. If the window hangs then, they stay off after the next start
 * of the client. Otherwise nobody could reach the list of extensions.
 */
import { isRecord } from "@/utils/is-record";
import { QuietTimer } from "@/utils/quiet-timer";
import { getStoreItem, setStoreItem } from "@/utils/store";

interface StartingPackage {
  readonly name: string;
  readonly version: string | undefined;
  /** Identifies the version of a package from the server. */
  readonly md5: string | undefined;
}

const KEY = "EXTENSIONS::starting";
/**
 * Time in milliseconds for which the window has to respond after the last start, because the first
 * tasks of the code may never end, either.
 */
const TRIAL = 1000;
/**
 * Added to the version during that time. Somebody may just end the client then, so the package only
 * stays off if it happens twice in a row.
 */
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

/** Whether the client hung the last time this version was started. */
export const hasUnfinishedStart = (extension: StartingPackage): boolean =>
  getUnfinished()[extension.name] === versionOf(extension);

/** Lets a package start again, because the user wants it. */
export function forgetUnfinishedStart({ name }: StartingPackage): void {
  if (getUnfinished()[name] === undefined) return;
  unfinished = { ...getUnfinished(), [name]: undefined };
  save(name);
}

/** Names of the packages that this page has just started. */
const onTrial = new Set<string>();

const trial = new QuietTimer(
  () => {
    for (const name of onTrial) save(name);
    onTrial.clear();
  },
  { pause: TRIAL },
);

/** Runs a part of a package's start. */
export function noteStart<Result>(extension: StartingPackage, run: () => Result): Result {
  const { name } = extension;
  const version = versionOf(extension);
  const isSecondTime = getUnfinished()[name] === version + DOUBT;
  save(name, version);
  onTrial.add(name);
  trial.restart();
  try {
    return run();
  } finally {
    if (!isSecondTime) save(name, version + DOUBT);
  }
}
