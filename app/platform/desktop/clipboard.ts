import type { ClipboardFormats } from "@/constants/channel-data";
import type { PageImage } from "@/context-bridge/images";
import { readAsPng, toLocalPath } from "./picture";

const readText = (): string => shellAPI.clipboardReadText();
const writeText = (text: string): void => shellAPI.clipboardWriteText(text);
const readHTML = (): string => shellAPI.clipboardReadHTML();
const writeHTML = (html: string): void => shellAPI.clipboardWriteHTML(html);
/** The formats stand on the clipboard together: each program takes the one it likes best. */
const write = (formats: ClipboardFormats): void => shellAPI.clipboardWrite(formats);
const readImage = (): PageImage => shellAPI.clipboardReadImage();

/** Copies a picture by its address or path, whatever its format. */
async function writeImageFromUrl(url: string, type = "path"): Promise<void> {
  const path = type === "base64" || /^https?:/i.test(url) ? null : toLocalPath(url);
  if (path && /\.png$/i.test(path)) {
    try {
      // Goes from disk to clipboard without passing through the page.
      shellAPI.clipboardWriteImageFromPath(path);
      return;
    } catch {
      // A picture of another format may have that name; what is none fails again below.
    }
  }
  await shellAPI.clipboardWriteImage(await readAsPng(path ?? url));
}

interface PictureFile {
  readonly cachePath?: string;
  readonly viewUrl?: string;
  readonly mediaWidth?: number;
  readonly mediaHeight?: number;
}

/** Copies a picture of a format that other programs don't take from the clipboard. */
async function writeBmpTiffImageFromFile(file: PictureFile): Promise<void> {
  const address = file.cachePath || file.viewUrl || "";
  const size = { width: file.mediaWidth ?? 0, height: file.mediaHeight ?? 0 };
  await shellAPI.clipboardWriteImage(await readAsPng(address, size));
}

export interface ClipboardImage {
  readonly name: string;
  readonly type: "image/png";
  /** A data address. */
  readonly base64: string;
  readonly width: number;
  readonly height: number;
  readonly size: number;
}

const estimateSize = ({ length }: string): number =>
  Math.ceil((4 * length) / 3) + (length % 3 === 0 ? 0 : 4);

function describeImage(image: PageImage): ClipboardImage {
  const { width, height } = image.getSize();
  const base64 = image.toDataURL();
  const name = `clipboard-image-${width}x${height}.png`;
  return { name, type: "image/png", base64, width, height, size: estimateSize(base64) };
}

/** Which image was seen last. One that was there before the page is never new. */
let lastMark: string | undefined;

Promise.resolve(shellAPI.clipboardFindImageMark())
  .then((mark) => {
    lastMark ??= mark;
  })
  .catch((error) => console.warn("The clipboard can't be read.", error));

/** The clipboard's image if nobody has asked since it was copied, else null. */
function getNewImage(): ClipboardImage | null {
  const mark = shellAPI.clipboardReadImageMark();
  const isNew = lastMark !== undefined && mark !== lastMark;
  lastMark = mark;
  if (!isNew || mark === "") return null;
  const image = readImage();
  return image.isEmpty() ? null : describeImage(image);
}

export const clipboard = {
  readText,
  writeText,
  readImage,
  readHTML,
  writeHTML,
  write,
  writeImageFromUrl,
  getNewImage,
  writeBmpTiffImageFromFile,
};
