import { loadSafely } from "./vector-picture";

export interface ImageSize {
  readonly width: number;
  readonly height: number;
}

const DRAWN =
  /^image\/(?:a?png|x-png|p?jpe?g|gif|webp|avif|(?:x-ms-)?bmp|x-icon|vnd\.microsoft\.icon|svg\+xml)$/;

/** Excludes formats that the browser can't display, such as TIFF, PSD and HEIC. */
export const canBeDrawn = ({ type }: Pick<File, "type">): boolean => DRAWN.test(type);

export const getImageSize = (address: string): Promise<ImageSize> =>
  new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
    const fail = (error: unknown): void => {
      console.error(`Cannot load image from "${address}".`);
      reject(error);
    };
    image.onerror = fail;
    loadSafely(image, address).catch(fail);
  });

/** Fits a size into a box and keeps the proportions. The box can omit one side. */
export function getThumbnailSize({ width, height }: ImageSize, box: Partial<ImageSize>): ImageSize {
  const narrowed =
    box.width && width > box.width
      ? { width: box.width, height: Math.floor((box.width * height) / width) }
      : { width, height };
  return box.height && narrowed.height > box.height
    ? {
        width: Math.floor((box.height * narrowed.width) / narrowed.height),
        height: box.height,
      }
    : narrowed;
}
