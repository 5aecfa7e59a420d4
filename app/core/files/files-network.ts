/** Uploads and downloads files. Each step updates the file's record, and so all views. */
import { events } from "@/core/events";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";
import { createDate, type DateSource } from "@/utils/date-helper";
import { FileData, type FileSource } from "./file-data";
import { type FileReference, filesStore, getFileData } from "./files-store";

declare module "@/core/events" {
  interface EventMap {
    /** Emitted when the user dismisses a failed upload. */
    "file.upload.dismissed": [file: FileData];
  }
}

/**
 * Minimum time between progress reports in milliseconds, because each one rerenders the file's
 * views.
 */
const REPORT_PAUSE = 1000;

export type OnFileProgress = (percent: number, file: FileData, loaded: number) => unknown;

export interface UploadFileOptions {
  readonly onProgress?: OnFileProgress | undefined;
  /** Copies the file to the cache after the upload. A text names the folder type. */
  readonly copyCache?: boolean | string;
  readonly beforeSend?: (request: XMLHttpRequest, file: FileData, address: string) => void;
}

export interface DownloadFileOptions {
  readonly onProgress?: OnFileProgress | undefined;
  readonly isThumb?: boolean;
  /** Asks the server whether the file has changed, instead of using the HTTP cache. */
  readonly disableCache?: boolean;
}

type Report = (percent: number, loaded: number, total: number) => void;

/** Passes on at most one report per second, and only if the progress has changed. */
export function thinReports(report: Report, now = () => performance.now()): Report {
  let lastPercent = 0;
  let lastTime = Number.NEGATIVE_INFINITY;
  return (percent, loaded, total) => {
    if (percent === lastPercent || now() - lastTime <= REPORT_PAUSE) return;
    lastPercent = percent;
    lastTime = now();
    report(percent, loaded, total);
  };
}

function getUser(): User {
  const user = getCurrentUser();
  if (!user) throw new Error("Cannot transfer files without a login.");
  return user;
}

/** Reads the file's data from the server's response to an upload. */
function readReply(reply: unknown): object {
  const { id, time, hasThumb, thumbnailWidth, thumbnailHeight }: Record<string, unknown> = {
    ...Object(reply),
  };
  const about = { id, hasThumb, thumbnailWidth, thumbnailHeight };
  const { data } = new FileData({ ...about, time: createDate(time as DateSource).getTime() });
  if (!data.id) throw new Error("The server has not returned the id of the uploaded file.");
  return data;
}

interface Transfer {
  /** Identifies the type and target of the transfer. */
  readonly kind: string;
  readonly done: Promise<FileData>;
}

const transfers = new Map<string, Transfer>();

export const isUploadingFiles = (): boolean =>
  [...transfers.values()].some(({ kind }) => kind === "upload");

/** Runs one transfer per file at a time. Returns the running one if it is the same. */
async function runTransfer(
  { gid }: FileData,
  kind: string,
  run: () => Promise<FileData>,
): Promise<FileData> {
  // Files of different accounts can have the same gid.
  const key = `${filesStore.identify} ${gid}`;
  for (let running = transfers.get(key); running; running = transfers.get(key)) {
    if (running.kind === kind) return running.done;
    await running.done.catch(() => {});
  }
  const done = run().finally(() => transfers.delete(key));
  transfers.set(key, { kind, done });
  return done;
}

/** Returns the shared record. */
const hold = (file: FileData): FileData => filesStore.store(file, { skipPublish: true })[0] ?? file;

export async function uploadFile(
  value: FileSource,
  { onProgress, copyCache = false, beforeSend }: UploadFileOptions = {},
): Promise<FileData> {
  const given = FileData.create(value);
  if (!given.gid) throw new Error("Upload file failed, because gid has not set.");
  const user = getUser();
  const file = hold(given);
  return runTransfer(file, "upload", async () => {
    file.networking.startUpload();
    try {
      const reply = await platform.call("net.uploadFile", user, file, {
        copyCache,
        onProgress: thinReports((percent, loaded, total) => {
          onProgress?.(percent, file, loaded);
          file.networking.updateUploadLoaded(loaded, total);
        }),
        beforeSend: (request, _, address) => beforeSend?.(request, file, address),
      });
      file.networking.finishUploadSuccess(readReply(reply));
      return file;
    } catch (error) {
      file.networking.finishUploadFail(error);
      throw error;
    }
  });
}

export const uploadImageFile = (
  value: FileSource,
  onProgress?: OnFileProgress,
): Promise<FileData> => uploadFile(value, { onProgress, copyCache: true });

export const reuploadFile = (value: FileSource): Promise<FileData> => uploadFile(value);

/** Downloads a file to the path that the user chose, or to the cache. */
export async function downloadFile(
  value: FileSource,
  { onProgress, isThumb = false, disableCache = false }: DownloadFileOptions = {},
): Promise<FileData> {
  const given = FileData.create(value);
  if (!given.gid || !given.id) {
    throw new Error("Download file failed, because gid or id has not set.");
  }
  const user = getUser();
  const file = hold(given);
  const { userSavePath } = file;
  const target = isThumb ? "thumbnail" : `file to ${userSavePath ?? "the cache"}`;
  return runTransfer(file, target, async () => {
    // Another call may have changed the path while this one was waiting.
    file.userSavePath = userSavePath;
    file.networking.startDownload();
    try {
      await platform.call("net.downloadFile", user, file, {
        isThumbnail: isThumb,
        disableCache,
        onProgress: thinReports((percent, loaded, total) => {
          onProgress?.(percent, file, loaded);
          file.networking.updateDownloadLoaded(loaded, total);
        }),
      });
      file.networking.finishDownloadSuccess();
      return file;
    } catch (error) {
      file.networking.finishDownloadFail(error);
      throw error;
    }
  });
}

/** Downloads a file if there is no local copy. Errors are only stored in the record. */
export async function downloadFileNoThrows(file: FileData): Promise<FileData | undefined> {
  try {
    if (file.cachePath && (await file.checkCachePath())) return undefined;
    // If the user deleted a saved copy, the new one goes to the cache.
    file.userSavePath = null;
    return await downloadFile(file);
  } catch (error) {
    console.warn("DownloadFile error", error);
    return undefined;
  }
}

export function abortUploadFile(reference: FileReference): void {
  const file = getFileData(reference);
  if (file?.networking.isUploading) platform.call("net.abortUploadFile", file.gid);
}

export const abortDownloadFile = (address: string): boolean =>
  platform.call("net.abortDownloadFile", address);

/** Removes a failed upload. */
export function dismissUploadFailedFile(reference: FileReference): void {
  const file = getFileData(reference);
  if (!file?.networking.isUploadFail) return;
  file.networking.reset();
  filesStore.deleteCacheItem(file.gid);
  events.emit("file.upload.dismissed", file);
}

/** Whether the server accepts a file of this size in bytes. */
export function checkUploadFileSize(size: number | null | undefined): boolean {
  const limit = getCurrentUser()?.uploadFileSize ?? 0;
  return Boolean(size) && Number(size) > 0 && Number(size) <= limit;
}

/** Returns the path of the local copy, or false. */
export async function checkFileCache(file: FileData): Promise<string | false> {
  return platform.has("net.checkFileCache")
    ? platform.call("net.checkFileCache", file, getUser())
    : false;
}

export const filesNetwork = {
  uploadFile,
  uploadImageFile,
  reuploadFile,
  downloadFile,
  downloadFileNoThrows,
  abortUploadFile,
  abortDownloadFile,
  dismissUploadFailedFile,
  checkUploadFileSize,
  checkCache: checkFileCache,
};
export default filesNetwork;
