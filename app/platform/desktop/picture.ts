/** Loads pictures and converts them to PNG, for the clipboard and files. */
import { fetchReply } from "@/platform/common/fetch-reply";
import { CodedError, Codes } from "@/utils/coded-error";
import type { ImageSize } from "@/utils/image";
import { loadSafely } from "@/utils/vector-picture";
import { env } from "./env";
import { fs } from "./fs";

const FILE = "file://";

/** Returns the text as it is if it isn't percent-encoded. */
export function tryToDecode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Returns the path of a file URL, whether it is percent-encoded or not. */
export function toLocalPath(address: string): string {
  if (!address.startsWith(FILE)) return address;
  const rest = address.slice(FILE.length);
  // The browser writes "file:///C:/a.png" for a path with a drive.
  const path = env.isWindowsOS ? rest.replace(/^\/(?=[a-z]:)/i, "") : rest;
  return fs.pathExistsSync(path) ? path : tryToDecode(path);
}

const isAddress = (text: string): boolean => /^(https?|data|blob):/i.test(text);

async function fetchPicture(address: string): Promise<Blob> {
  const reply = await fetchReply(address);
  if (!reply.ok) throw new CodedError(Codes.HTTP_STATUS_ERROR, { status: reply.status });
  return reply.blob();
}

/** SVG needs its media type. The engine recognises all other formats by their content. */
const typeOf = (path: string): string => (/\.svg$/i.test(path) ? "image/svg+xml" : "");

async function loadPicture(addressOrPath: string): Promise<Blob> {
  if (isAddress(addressOrPath)) return fetchPicture(addressOrPath);
  const path = toLocalPath(addressOrPath);
  const content = await localAPI.fsReadFilePromise(path);
  return new Blob([new Uint8Array(content)], { type: typeOf(path) });
}

async function isPng(picture: Blob): Promise<boolean> {
  return (await picture.slice(0, 4).text()).endsWith("PNG");
}

function draw(image: HTMLImageElement, size?: Partial<ImageSize>): Promise<Blob> {
  const canvas = document.createElement("canvas");
  canvas.width = size?.width || image.naturalWidth;
  canvas.height = size?.height || image.naturalHeight;
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return new Promise((resolve, reject) => {
    canvas.toBlob((png) => (png ? resolve(png) : reject(new Error("The picture is too large."))));
  });
}

/** Returns the picture as PNG. Throws if the engine can't decode it. */
export async function readAsPng(
  addressOrPath: string,
  size?: Partial<ImageSize>,
): Promise<Uint8Array> {
  const picture = await loadPicture(addressOrPath);
  const address = URL.createObjectURL(picture);
  try {
    const image = new Image();
    await loadSafely(image, address);
    await image.decode();
    const png = !size && (await isPng(picture)) ? picture : await draw(image, size);
    return new Uint8Array(await png.arrayBuffer());
  } catch (error) {
    throw new CodedError("CANNOT_HANDLE_IMAGE", { error });
  } finally {
    URL.revokeObjectURL(address);
  }
}
