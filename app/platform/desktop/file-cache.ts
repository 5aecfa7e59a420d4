/** Paths of cached files, by account. */
import { fs } from "./fs";
import { os } from "./os";
import { avoidPackageSuffix, isInUserData } from "./whole-file";

/** The members of a file record that transfers and the cache use. */
export interface TransferFile {
  readonly gid?: string;
  /** Id on the server, which determines the content. The gid is chosen by the sender. */
  readonly id?: number | undefined;
  readonly name: string;
  /** In bytes, according to the message. */
  readonly size?: number;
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

const nameOf = ({ gid, id }: TransferFile, isThumbnail: boolean): string =>
  ` ${id} ${gid}${isThumbnail ? "_thumb" : ""}`;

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

/**
 * Returns the path in the cache. Files without a server id, such as packages, only have their
 * storage name.
 */
export function createCachePath(
  file: TransferFile,
  user: CacheOwner,
  type = file.storageType ?? "",
  isThumbnail = false,
  id = file.id,
): string {
  const ownName = isThumbnail ? file.storageThumbnailName : file.storageName;
  const name = id ? `${id}_${ownName}` : ownName;
  return avoidPackageSuffix(os.createUserDataPath(user.identify, name, nameFolder(type)));
}

/**
 * Older versions didn't include the id in the name, so their copy may belong to another file with
 * the same gid. It is renamed if its size is correct, which is only known for whole files.
 */
async function takeOverOldCopy(
  file: TransferFile,
  user: CacheOwner,
  type: string,
  path: string,
): Promise<boolean> {
  const oldPath = createCachePath(file, user, type, false, 0);
  const size = await localAPI.fsFileSizePromise(oldPath).catch(() => undefined);
  if (!file.id || size === undefined || size !== file.size) return false;
  await fs.rename(oldPath, path);
  return true;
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
  const isWhole = !isThumbnail || file.storageThumbnailName === file.storageName;
  if (!isWhole || !(await takeOverOldCopy(file, user, type, computed))) return false;
  rememberPath(user, file, computed, isThumbnail);
  file.setCachePath(computed, isThumbnail);
  return computed;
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
