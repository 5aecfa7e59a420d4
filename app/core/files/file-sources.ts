/** The content of files as blobs, as data addresses, and by where it lies on this disk. */
import { decodeBase64 } from "@/utils/base64";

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

/** The time makes the engine read a file again that was replaced on the disk. */
export function convertLocalPathToUrl(path: string): string {
  if (path.startsWith("file://")) return path;
  // Signs that would end the path; all others the engine takes as they are.
  return `file://${path.replace(/[%?#]/g, encodeURIComponent)}?t=${Date.now()}`;
}
