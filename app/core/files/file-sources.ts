/** Converts data URLs to blobs, and local paths to addresses. */
import { decodeBase64 } from "@/utils/base64";
import { toFileAddress } from "@/utils/url-helper";

export function dataURItoBlob(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(",");
  const [, type = ""] = /^[^:]*:([^;]*)/.exec(dataUrl.slice(0, comma)) ?? [];
  return new Blob([decodeBase64(dataUrl.slice(comma + 1))], { type });
}

/** The time makes the browser reload a file that was replaced on the disk. */
export function convertLocalPathToUrl(path: string): string {
  if (path.startsWith("file://")) return path;
  return `${toFileAddress(path)}?t=${Date.now()}`;
}
