/** Uploads and downloads files of an account, using its file cache. */
import { logRequest } from "@/platform/common/fetch-reply";
import { type OnProgress, uploadFile as sendFile } from "@/platform/common/transfer";
import { CodedError, Codes } from "@/utils/coded-error";
import { base64ToFile } from "@/utils/file-helper";
import { isRecord } from "@/utils/is-record";
import { maskSecrets } from "@/utils/mask-secrets";
import { type DownloadOptions, downloadFileWithRequest } from "./download";
import {
  type CacheOwner,
  checkFileCache,
  createCachePath,
  rememberPath,
  type TransferFile,
} from "./file-cache";
import { fs } from "./fs";
import { avoidPackageSuffix, isInUserData, writeStream, writeWhole } from "./whole-file";

export interface TransferUser extends CacheOwner {
  readonly id: number | string;
  readonly serverName: string;
  readonly token: string;
  readonly uploadUrl: string;
}

export interface UserDownloadOptions extends DownloadOptions {
  readonly isThumbnail?: boolean;
}

/** Saves a file to the path that the user chose, or to the cache. */
export async function downloadFile<File extends TransferFile>(
  user: CacheOwner,
  file: File,
  { isThumbnail = false, ...options }: UserDownloadOptions = {},
): Promise<File> {
  // Read once at the start, because another download can change the shared record's path.
  const target = avoidPackageSuffix(
    file.userSavePath || createCachePath(file, user, "", isThumbnail),
  );
  const found = await checkFileCache(file, user, "image", isThumbnail);
  // A copy outside the cache may have been edited by the user.
  const cached = found && isInUserData(found) && found;
  const address = isThumbnail ? file.thumbnailRemoteUrl : file.remoteUrl;
  const facts = { method: "DOWNLOAD", url: maskSecrets(address ?? "") };
  if (cached) {
    if (cached !== target) await writeWhole(target, (draft) => fs.copyFile(cached, draft));
    logRequest(facts, "Cached");
  } else {
    if (!address) throw new CodedError(Codes.INVALID_URL, "The file has no address.");
    await downloadFileWithRequest(address, target, options);
    logRequest(facts, "OK");
    rememberPath(user, file, target, isThumbnail);
  }
  file.setCachePath(target, isThumbnail);
  return file;
}

export interface UserUploadOptions<File> {
  readonly onProgress?: OnProgress;
  /** Copies the uploaded file to the cache. A text names the cache folder. */
  readonly copyCache?: boolean | string;
  readonly beforeSend?: (request: XMLHttpRequest, file: File, url: string) => void;
}

async function keepInCache(
  file: TransferFile,
  content: Blob,
  user: CacheOwner,
  copyCache: true | string,
  id: number | undefined,
): Promise<void> {
  const type = copyCache === true ? undefined : copyCache;
  const path = createCachePath(file, user, type, false, id);
  const source: unknown = Reflect.get(content, "path");
  await writeWhole(path, (draft) =>
    typeof source === "string" && source
      ? fs.copyFile(source, draft)
      : writeStream(draft, content.stream()),
  );
  file.setCachePath(path);
}

/** Returns the server's response, or undefined if the file has no content. */
export async function uploadFile<File extends TransferFile>(
  user: TransferUser,
  file: File,
  { onProgress, copyCache = false, beforeSend }: UserUploadOptions<File> = {},
): Promise<unknown> {
  const { originFile, name, gid, cgid = "" } = file;
  if (!originFile) {
    console.warn("Upload file fail, cannot get origin file object.");
    return undefined;
  }
  const content =
    typeof originFile === "string" ? await base64ToFile(originFile, name) : originFile;
  const form = new FormData();
  form.append("file", content, name);
  form.append("userID", String(user.id));
  form.append("gid", cgid);
  const url = user.uploadUrl;
  const facts = { method: "UPLOAD Request", url: maskSecrets(url) };
  let answer: unknown;
  try {
    answer = await sendFile({ name, gid }, url, {
      form,
      onProgress,
      beforeSend: (request) => {
        request.setRequestHeader("ServerName", user.serverName);
        request.setRequestHeader("Authorization", user.token);
        beforeSend?.(request, file, url);
      },
    });
  } catch (error) {
    console.error("Upload file error", error, gid);
    throw error;
  }
  if (copyCache) {
    // The upload itself succeeded, so a failed copy is only logged.
    const id = isRecord(answer) ? Number(answer.id) || undefined : undefined;
    await keepInCache(file, content, user, copyCache, id).catch((error) =>
      console.warn("The uploaded file could not be saved in the cache.", error),
    );
  }
  logRequest(facts, "OK");
  return answer;
}
