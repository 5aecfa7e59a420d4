/** Decodes and encodes PNG files. */
import { promisify } from "node:util";
import { constants, crc32, deflateRaw, deflateRawSync, inflateSync } from "node:zlib";
import type { Bitmap } from "./bitmap";

const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
/** Refuses sizes that only damaged or malicious files have. */
const mostPixels = 2 ** 28;

const [gray, rgb, palettes, grayAlpha, rgba] = [0, 2, 3, 4, 6] as const;
const channelsOf: Record<number, number> = {
  [gray]: 1,
  [rgb]: 3,
  [palettes]: 1,
  [grayAlpha]: 2,
  [rgba]: 4,
};

interface Header {
  width: number;
  height: number;
  depth: number;
  color: number;
  isInterlaced: boolean;
}

interface Parts {
  header: Header;
  palette: Buffer;
  transparency: Buffer;
  data: Buffer[];
}

export const isPng = (file: Buffer): boolean => file.subarray(0, 8).equals(signature);

/** Reads the chunks of a file; returns null if it is damaged or incomplete. */
export function readPngParts(file: Buffer): Parts | null {
  if (!isPng(file)) return null;
  let header: Header | null = null;
  const parts: Omit<Parts, "header"> = {
    palette: Buffer.alloc(0),
    transparency: Buffer.alloc(0),
    data: [],
  };
  for (let at = 8; at + 12 <= file.length; ) {
    const length = file.readUInt32BE(at);
    const end = at + 8 + length;
    if (end + 4 > file.length) return null;
    if (crc32(file.subarray(at + 4, end)) !== file.readUInt32BE(end)) return null;
    const content = file.subarray(at + 8, end);
    switch (file.toString("latin1", at + 4, at + 8)) {
      case "IHDR":
        header = readHeader(content);
        if (!header) return null;
        break;
      case "PLTE":
        parts.palette = content;
        break;
      case "tRNS":
        parts.transparency = content;
        break;
      case "IDAT":
        parts.data.push(content);
        break;
      case "IEND":
        return header && parts.data.length > 0 ? { header, ...parts } : null;
    }
    at = end + 4;
  }
  return null;
}

function readHeader(content: Buffer): Header | null {
  if (content.length !== 13) return null;
  const width = content.readUInt32BE(0);
  const height = content.readUInt32BE(4);
  const [depth = 0, color = 0, , , interlacing = 0] = content.subarray(8);
  const isKnown = color in channelsOf && [1, 2, 4, 8, 16].includes(depth) && interlacing <= 1;
  const isSane = width > 0 && height > 0 && width * height <= mostPixels;
  return isKnown && isSane
    ? { width, height, depth, color, isInterlaced: interlacing === 1 }
    : null;
}

/** The seven Adam7 passes: first column, first row, column step, row step. */
const passes = [
  [0, 0, 8, 8],
  [4, 0, 8, 8],
  [0, 4, 4, 8],
  [2, 0, 4, 4],
  [0, 2, 2, 4],
  [1, 0, 2, 2],
  [0, 1, 1, 2],
] as const;
const onePass = [[0, 0, 1, 1]] as const;

export function decodePng(file: Buffer): Bitmap | null {
  const parts = readPngParts(file);
  if (!parts) return null;
  const { header, data } = parts;
  const { width, height, depth, color, isInterlaced } = header;
  const bitsPerPixel = depth * (channelsOf[color] ?? 0);
  const readPixel = createPixelReader(parts);
  const pixels = new Uint32Array(width * height);
  let rows: Buffer;
  try {
    const most = (height + 7) * 2 * (Math.ceil((width * bitsPerPixel) / 8) + 2);
    rows = inflateSync(Buffer.concat(data), { maxOutputLength: most });
  } catch {
    return null;
  }
  let at = 0;
  for (const [left, top, stepX, stepY] of isInterlaced ? passes : onePass) {
    const columns = Math.ceil((width - left) / stepX);
    const lines = Math.ceil((height - top) / stepY);
    if (columns <= 0 || lines <= 0) continue;
    const length = Math.ceil((columns * bitsPerPixel) / 8);
    let above: Buffer = Buffer.alloc(length);
    for (let line = 0; line < lines; line++) {
      const filter = rows[at];
      const row = rows.subarray(at + 1, at + 1 + length);
      if (filter === undefined || row.length < length) return null;
      undoFilter(filter, row, above, Math.max(1, bitsPerPixel >> 3));
      const start = (top + line * stepY) * width + left;
      for (let column = 0; column < columns; column++)
        pixels[start + column * stepX] = readPixel(row, column);
      above = row;
      at += 1 + length;
    }
  }
  return { width, height, pixels };
}

/**
 * Filtered rows contain differences to neighbouring pixels: left, above, their average, or the
 * closest (Paeth).
 */
function undoFilter(filter: number, row: Buffer, above: Buffer, distance: number) {
  if (filter === 0) return;
  for (let index = 0; index < row.length; index++) {
    const left = index >= distance ? (row[index - distance] ?? 0) : 0;
    const up = above[index] ?? 0;
    const corner = index >= distance ? (above[index - distance] ?? 0) : 0;
    let guess = left;
    if (filter === 2) guess = up;
    else if (filter === 3) guess = (left + up) >> 1;
    else if (filter === 4) guess = findClosest(left, up, corner);
    row[index] = (row[index] ?? 0) + guess;
  }
}

function findClosest(left: number, up: number, corner: number): number {
  const toLeft = Math.abs(up - corner);
  const toUp = Math.abs(left - corner);
  const toCorner = Math.abs(left + up - 2 * corner);
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}

function createPixelReader({ header, palette, transparency }: Parts) {
  const { depth, color } = header;
  const channels = channelsOf[color] ?? 1;
  const highest = 2 ** depth - 1;

  /** Returns the sample without scaling it to a byte. */
  const readRaw = (row: Buffer, index: number): number => {
    if (depth === 8) return row[index] ?? 0;
    if (depth === 16) return row.readUInt16BE(index * 2);
    const bit = index * depth;
    return ((row[bit >> 3] ?? 0) >> (8 - depth - (bit & 7))) & highest;
  };
  const toByte = (sample: number) => (depth === 16 ? sample >> 8 : (sample * 255) / highest);
  const pack = (alpha: number, red: number, green: number, blue: number) =>
    ((alpha << 24) | (red << 16) | (green << 8) | blue) >>> 0;

  if (color === palettes) {
    return (row: Buffer, column: number) => {
      const index = readRaw(row, column);
      const [red = 0, green = 0, blue = 0] = palette.subarray(index * 3, index * 3 + 3);
      return pack(transparency[index] ?? 255, red, green, blue);
    };
  }
  const hasAlpha = color === grayAlpha || color === rgba;
  const isGray = color === gray || color === grayAlpha;
  // Pictures without an alpha channel can define one transparent colour.
  const clear =
    !hasAlpha && transparency.length >= channels * 2
      ? Array.from({ length: channels }, (_, index) => transparency.readUInt16BE(index * 2))
      : null;
  return (row: Buffer, column: number) => {
    const first = column * channels;
    const red = readRaw(row, first);
    const green = isGray ? red : readRaw(row, first + 1);
    const blue = isGray ? red : readRaw(row, first + 2);
    const isClear =
      clear && [red, green, blue].every((sample, i) => sample === clear[i % channels]);
    const alpha = hasAlpha ? toByte(readRaw(row, first + channels - 1)) : isClear ? 0 : 255;
    return pack(alpha, toByte(red), toByte(green), toByte(blue));
  };
}

/** Applies the filter "Sub", which compresses well and is fast. */
function filterRows({ width, pixels }: Bitmap, from: number, to: number, hasAlpha: boolean) {
  const rows = Buffer.allocUnsafe((to - from) * (width * (hasAlpha ? 4 : 3) + 1));
  let at = 0;
  for (let row = from; row < to; row++) {
    rows[at++] = 1;
    let before = 0;
    for (let index = row * width, end = index + width; index < end; index++) {
      const pixel = pixels[index] ?? 0;
      rows[at++] = (pixel >>> 16) - (before >>> 16);
      rows[at++] = (pixel >>> 8) - (before >>> 8);
      rows[at++] = pixel - before;
      if (hasAlpha) rows[at++] = (pixel >>> 24) - (before >>> 24);
      before = pixel;
    }
  }
  return rows;
}

/** Updates the Adler-32 checksum. */
function addToChecksum(data: Buffer, [low, high]: [number, number]): [number, number] {
  for (let at = 0; at < data.length; ) {
    for (const end = Math.min(at + 3800, data.length); at < end; at++) {
      low += data[at] ?? 0;
      high += low;
    }
    low %= 65521;
    high %= 65521;
  }
  return [low, high];
}

function writeChunk(type: string, ...parts: Buffer[]): Buffer[] {
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  const head = Buffer.alloc(8);
  head.writeUInt32BE(length);
  head.write(type, 4, "latin1");
  const tail = Buffer.alloc(4);
  tail.writeUInt32BE(parts.reduce((sum, part) => crc32(part, sum), crc32(head.subarray(4))));
  return [head, ...parts, tail];
}

function writeFile(
  { width, height }: Bitmap,
  hasAlpha: boolean,
  packed: Buffer[],
  [low, high]: [number, number],
): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  header[8] = 8;
  header[9] = hasAlpha ? rgba : rgb;
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(((high << 16) | low) >>> 0);
  return Buffer.concat([
    signature,
    ...writeChunk("IHDR", header),
    ...writeChunk("IDAT", Buffer.from([0x78, 1]), ...packed, checksum),
    ...writeChunk("IEND"),
  ]);
}

function isTranslucent({ pixels }: Bitmap): boolean {
  for (const pixel of pixels) if (pixel >>> 24 < 255) return true;
  return false;
}

export function encodePng(bitmap: Bitmap): Buffer {
  const hasAlpha = isTranslucent(bitmap);
  const rows = filterRows(bitmap, 0, bitmap.height, hasAlpha);
  return writeFile(
    bitmap,
    hasAlpha,
    [deflateRawSync(rows, { level: 1 })],
    addToChecksum(rows, [1, 0]),
  );
}

const deflate = promisify<Buffer, object, Buffer>(deflateRaw);
const stripes = 8;

/** Compresses stripes of a large picture in parallel and concatenates them. */
export async function encodeLargePng(bitmap: Bitmap): Promise<Buffer> {
  const hasAlpha = isTranslucent(bitmap);
  const { height } = bitmap;
  const size = Math.ceil(height / stripes);
  const packing: Promise<Buffer>[] = [];
  let checksum: [number, number] = [1, 0];
  for (let from = 0; from < height; from += size) {
    const to = Math.min(height, from + size);
    const rows = filterRows(bitmap, from, to, hasAlpha);
    const finishFlush = to === height ? constants.Z_FINISH : constants.Z_SYNC_FLUSH;
    packing.push(deflate(rows, { level: 1, chunkSize: 2 ** 20, finishFlush }));
    checksum = addToChecksum(rows, checksum);
  }
  return writeFile(bitmap, hasAlpha, await Promise.all(packing), checksum);
}
