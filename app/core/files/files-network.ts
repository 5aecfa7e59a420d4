/** Brings files to the chat server and back. Each step shows on the file's record, and so in all views. */
import { events } from "@/core/events";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";
import { createDate, type DateSource } from "@/utils/date-helper";
import { FileData, type FileSource } from "./file-data";
import { type FileReference, filesStore, getFileData } from "./files-store";

declare module "@/core/events" {
  interface EventMap {
    /** The user has given up a file whose upload had failed. */
    "file.upload.dismissed": [file: FileData];
  }
}

/** Each report redraws whoever shows the file. */
const REPORT_PAUSE = 1000;

export type OnFileProgress = (percent: number, file: FileData, loaded: number) => unknown;

export interface UploadFileOptions {
  readonly onProgress?: OnFileProgress | undefined;
  /** Keep what was sent in the cache, in the folder of the file's type or of the one named. */
  readonly copyCache?: boolean | string;
  readonly beforeSend?: (request: XMLHttpRequest, file: FileData, address: string) => void;
}

export interface DownloadFileOptions {
  readonly onProgress?: OnFileProgress | undefined;
  readonly isThumb?: boolean;
  /** Ask the server whether the file has changed. */
  readonly disableCache?: boolean;
}

type Report = (percent: number, loaded: number, total: number) => void;

/** Passes on at most one report a second, and none without news. */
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
  if (!user) throw new Error("Nobody is logged in whose files could be moved.");
  return user;
}

/** What the server says of a file that it has just got. */
function readReply(reply: unknown): object {
  const { id, time, hasThumb, thumbnailWidth, thumbnailHeight }: Record<string, unknown> = {
    ...Object(reply),
  };
  const about = { id, hasThumb, thumbnailWidth, thumbnailHeight };
  const { data } = new FileData({ ...about, time: createDate(time as DateSource).getTime() });
  if (!data.id) throw new Error("The server has not said under which id it keeps the file.");
  return data;
}

interface Transfer {
  /** What it brings where. */
  readonly kind: string;
  readonly done: Promise<FileData>;
}

const transfers = new Map<string, Transfer>();

/** A file moves once at a time. Whoever wants the same as a running transfer waits for that. */
async function runTransfer(
  { gid }: FileData,
  kind: string,
  run: () => Promise<FileData>,
): Promise<FileData> {
  // Another account's files can have the same gid.
  const key = `${filesStore.identify} ${gid}`;
  for (let running = transfers.get(key); running; running = transfers.get(key)) {
    if (running.kind === kind) return running.done;
    await running.done.catch(() => {});
  }
  const done = run().finally(() => transfers.delete(key));
  transfers.set(key, { kind, done });
  return done;
}

/** The record that everybody shares. */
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

/** Brings a file to the place that the user chose, else into the cache. */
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
    // While this one waited, somebody may have wanted the file elsewhere.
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

/** Sees to it that a file lies on this disk. Whether that worked stands on the record. */
export async function downloadFileNoThrows(file: FileData): Promise<FileData | undefined> {
  try {
    if (file.cachePath && (await file.checkCachePath())) return undefined;
    // What the user saved and threw away doesn't come back to that place by itself.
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

/** Forgets an upload that has failed. */
export function dismissUploadFailedFile(reference: FileReference): void {
  const file = getFileData(reference);
  if (!file?.networking.isUploadFail) return;
  file.networking.reset();
  filesStore.deleteCacheItem(file.gid);
  events.emit("file.upload.dismissed", file);
}

/** Whether the server takes a file of this size, in bytes. */
export function checkUploadFileSize(size: number | null | undefined): boolean {
  const limit = getCurrentUser()?.uploadFileSize ?? 0;
  return Boolean(size) && Number(size) > 0 && Number(size) <= limit;
}

/** The path of a copy on this disk, or false. */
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
