/** The `nativeImage` module. */
import { readFileSync } from "node:fs";
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import type { Bitmap, Size } from "./image/bitmap";
import { decodeJpeg, isJpeg, readJpegSize } from "./image/jpeg";
import { decodePng, encodePng, readPngParts } from "./image/png";

/** Keeps the original file, because most images are passed on without decoding them. */
export class NativeImage {
  readonly #file: Buffer;
  #size: Size;
  #png: Buffer | null;

  constructor(file: Buffer) {
    this.#file = file;
    const png = readPngParts(file);
    this.#png = png && file;
    this.#size = png?.header ?? readJpegSize(file) ?? { width: 0, height: 0 };
  }

  /** Returns null if the image can't be decoded. Damaged JPEG files are only detected here. */
  toBitmap(): Bitmap | null {
    return isJpeg(this.#file) ? decodeJpeg(this.#file) : decodePng(this.#file);
  }

  isEmpty = (): boolean => this.#size.width === 0;

  getSize = (): Size => ({ width: this.#size.width, height: this.#size.height });

  toPNG(): Buffer {
    if (!this.#png) {
      const bitmap = this.isEmpty() ? null : this.toBitmap();
      this.#png = bitmap ? encodePng(bitmap) : Buffer.alloc(0);
    }
    return this.#png;
  }

  toDataURL = (): string => `data:image/png;base64,${this.toPNG().toString("base64")}`;
}

const createEmpty = (): NativeImage => new NativeImage(Buffer.alloc(0));

export const nativeImage = {
  createEmpty,
  createFromBuffer: (file: Buffer): NativeImage => new NativeImage(file),
  createFromDataURL: (url: string): NativeImage => {
    const [, data] = /^data:[^,]*;base64,(.*)$/s.exec(url) ?? [];
    return data === undefined ? createEmpty() : new NativeImage(Buffer.from(data, "base64"));
  },
  /** Returns an empty image if the file is missing or isn't a picture. */
  createFromPath: (path: string): NativeImage => {
    try {
      return new NativeImage(readFileSync(path));
    } catch {
      return createEmpty();
    }
  },
} satisfies Calls<
  Pick<
    typeof Electron.nativeImage,
    "createEmpty" | "createFromBuffer" | "createFromDataURL" | "createFromPath"
  >
>;
