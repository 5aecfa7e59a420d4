/** Paths of cached files, by account. */
import { fs } from "./fs";
import { os } from "./os";
import { avoidPackageSuffix, isInUserData } from "./whole-file";

/** The members of a file record that transfers and the cache use. */
export interface TransferFile {
  readonly gid?: string;
  readonly name: string;
  /** Gid of the chat that the file is sent to. */
  readonly cgid?: string;
  /** Content of a file that is being sent. A text is a data URL. */
  readonly originFile?: Blob | string | null;
  /** Set for files that the user chose from their own disk. */
  readonly path?: string | null;
  readonly editable?: boolean;
  readonly storageType?: string;
  readonly storageName: string;
  readonly storageThumbnailName: string;
  readonly cachePath?: string | null;
  readonly cacheThumbnailPath?: string | null;
  readonly remoteUrl?: string | null;
  readonly thumbnailRemoteUrl?: string | null;
  /** Path that the user chose for saving the file. */
  readonly userSavePath?: string | null;
  setCachePath(path: string, isThumbnail?: boolean): void;
}

export interface CacheOwner {
  /** Name of the account's folder. */
  readonly identify: string;
}

/** Paths that were found or written since the page was loaded. */
const filesCache = new Map<string, string>();

const nameOf = ({ gid }: TransferFile, isThumbnail: boolean): string =>
  ` ${gid}${isThumbnail ? "_thumb" : ""}`;

/** Includes the account, because files of two accounts can have the same gid. */
const keyOf = ({ identify }: CacheOwner, file: TransferFile, isThumbnail: boolean): string =>
  identify + nameOf(file, isThumbnail);

export function rememberPath(
  user: CacheOwner,
  file: TransferFile,
  path: string,
  isThumbnail: boolean,
): void {
  if (file.gid) filesCache.set(keyOf(user, file, isThumbnail), path);
}

const nameFolder = (type: string): string =>
  type === "" || type === "images" ? "images" : `${type}s`;

export function createCachePath(
  file: TransferFile,
  user: CacheOwner,
  type = file.storageType ?? "",
  isThumbnail = false,
): string {
  const name = isThumbnail ? file.storageThumbnailName : file.storageName;
  return avoidPackageSuffix(os.createUserDataPath(user.identify, name, nameFolder(type)));
}

/** Returns the path of a local copy, or false. */
export async function checkFileCache(
  file: TransferFile,
  user: CacheOwner,
  type = "image",
  isThumbnail = false,
): Promise<string | false> {
  if (file.path || file.editable) return false;
  const recorded = isThumbnail ? file.cacheThumbnailPath : file.cachePath;
  if (recorded && (await fs.pathExists(recorded))) {
    rememberPath(user, file, recorded, isThumbnail);
    return recorded;
  }
  const remembered = filesCache.get(keyOf(user, file, isThumbnail));
  const computed = createCachePath(file, user, type, isThumbnail);
  for (const path of new Set([remembered, computed])) {
    if (!path || path === recorded || !(await fs.pathExists(path))) continue;
    rememberPath(user, file, path, isThumbnail);
    file.setCachePath(path, isThumbnail);
    return path;
  }
  return false;
}

/** Deletes a file's copies from the cache. Files that the user saved elsewhere are kept. */
export async function removeFileFromCache(file: TransferFile): Promise<void> {
  const paths = [file.cachePath, file.cacheThumbnailPath].filter((path) => path != null);
  for (const [key, path] of filesCache) {
    const isOwn = key.endsWith(nameOf(file, false)) || key.endsWith(nameOf(file, true));
    if (isOwn || paths.includes(path)) filesCache.delete(key);
  }
  await Promise.all(paths.filter(isInUserData).map(fs.remove));
}
