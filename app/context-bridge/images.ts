import type { ImageData } from "@/constants/channel-data";
import { encodeBase64 } from "@/utils/base64";

/** An image as passed to pages. The data URL is only created on request. */
export interface PageImage {
  isEmpty(): boolean;
  /** In pixels. */
  getSize(): { width: number; height: number };
  toDataURL(): string;
  toPNG(): Uint8Array;
}

export function pageImage({ width, height, png }: ImageData): PageImage {
  return {
    isEmpty: () => png.length === 0,
    getSize: () => ({ width, height }),
    toDataURL: () => `data:image/png;base64,${encodeBase64(png)}`,
    toPNG: () => png,
  };
}
