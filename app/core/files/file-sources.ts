/** Converts files between blobs, data URLs and local addresses. */
import { decodeBase64 } from "@/utils/base64";
import { toFileAddress } from "@/utils/url-helper";

export function dataURItoBlob(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(",");
  const [, type = ""] = /^[^:]*:([^;]*)/.exec(dataUrl.slice(0, comma)) ?? [];
  return new Blob([decodeBase64(dataUrl.slice(comma + 1))], { type });
}

export const blobToDataURI = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

/** The time makes the browser reload a file that was replaced on the disk. */
export function convertLocalPathToUrl(path: string): string {
  if (path.startsWith("file://")) return path;
  return `${toFileAddress(path)}?t=${Date.now()}`;
}
