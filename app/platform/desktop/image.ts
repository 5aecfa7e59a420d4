/** Reads and saves pictures. */
import type { PageImage } from "@/context-bridge/images";
import { decodeBase64 } from "@/utils/base64";
import { downloadFileWithRequest } from "./download";
import { writeWhole } from "./whole-file";

/**
 * The media type may hold letters, "-", "+" and "/" but no digits or further parameters, so
 * "data:image/png;charset=x;base64,..." doesn't match. The `s` flag lets the payload contain line
 * breaks.
 */
const DATA_ADDRESS = /^data:[a-z\-+/]+;base64,(.+)$/is;

/**
 * Throws if the text isn't a base64 data URL. An empty payload is refused too, because the pattern
 * needs at least one character after the comma.
 */
export function base64ToBuffer(dataAddress: string): Uint8Array {
  const [, payload] = DATA_ADDRESS.exec(dataAddress) ?? [];
  if (payload === undefined) throw new Error("Invalid base64 image string.");
  return decodeBase64(payload);
}

interface SavedImage {
  readonly path: string;
  readonly name: string;
  readonly blob?: string;
  readonly base64?: string;
  readonly size?: number;
}

/**
 * The bytes go to the draft path that `writeWhole` hands over, not to `path` itself.
 */
export const writeImage = (path: string, bytes: Uint8Array): Promise<void> =>
  writeWhole(path, (draft) => localAPI.fsWriteFilePromise(draft, bytes));

/** Saves an image object, data URL or blob URL to a file. */
async function saveImage(image: string | PageImage, path: string): Promise<SavedImage> {
  const name = localAPI.pathBasename(path);
  if (typeof image === "string") {
    if (image.startsWith("blob:")) {
      await downloadFileWithRequest(image, path);
      return { path, name, blob: image };
    }
    // Decoding comes before writing, so an invalid data URL throws before `path` is touched.
    const bytes = base64ToBuffer(image);
    await writeImage(path, bytes);
    return { path, name, base64: image, size: bytes.length };
  }
  const bytes = image.toPNG();
  // Checked before writing, so an image without PNG data leaves no empty file.
  if (bytes.length === 0) throw new Error("Cannot convert image to a buffer.");
  await writeImage(path, bytes);
  return { path, name, size: bytes.length };
}

export const image = {
  base64ToBuffer,
  createFromPath: (path: string): PageImage => shellAPI.nativeImageCreateFromPath(path),
  createFromDataURL: (address: string): PageImage => shellAPI.nativeImageCreateFromDataURL(address),
  saveImage,
};
