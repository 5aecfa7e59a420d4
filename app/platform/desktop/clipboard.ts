import type { ClipboardFormats } from "@/constants/channel-data";
import type { PageImage } from "@/context-bridge/images";
import { readAsPng, toLocalPath } from "./picture";

const readText = (): string => shellAPI.clipboardReadText();
const writeText = (text: string): void => shellAPI.clipboardWriteText(text);
const readHTML = (): string => shellAPI.clipboardReadHTML();
const writeHTML = (html: string): void => shellAPI.clipboardWriteHTML(html);
/** Writes all formats at once; other programs choose the one that they support. */
const write = (formats: ClipboardFormats): void => shellAPI.clipboardWrite(formats);
const readImage = (): PageImage => shellAPI.clipboardReadImage();

/** Copies a picture of any format, given by address or path. */
async function writeImageFromUrl(url: string, type = "path"): Promise<void> {
  const path = type === "base64" || /^https?:/i.test(url) ? null : toLocalPath(url);
  if (path && /\.png$/i.test(path)) {
    try {
      // Faster, because the picture doesn't pass through the page.
      shellAPI.clipboardWriteImageFromPath(path);
      return;
    } catch {
      // The file may have another format despite its name. Invalid pictures fail again below.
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

/** Converts pictures that other programs can't paste, such as BMP and TIFF. */
async function writeBmpTiffImageFromFile(file: PictureFile): Promise<void> {
  const address = file.cachePath || file.viewUrl || "";
  const size = { width: file.mediaWidth ?? 0, height: file.mediaHeight ?? 0 };
  await shellAPI.clipboardWriteImage(await readAsPng(address, size));
}

export interface ClipboardImage {
  readonly name: string;
  readonly type: "image/png";
  /** A data URL. */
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

/**
 * Hash of the last image seen. An image that was copied before the page was loaded doesn't count as
 * new.
 */
let lastMark: string | undefined;

Promise.resolve(shellAPI.clipboardFindImageMark())
  .then((mark) => {
    lastMark ??= mark;
  })
  .catch((error) => console.warn("The clipboard can't be read.", error));

/** Returns the clipboard's image if it has changed since the last call. */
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
