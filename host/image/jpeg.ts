/**
 * Decodes baseline and progressive JPEG files. The clipboard needs PNG, and Electron converts
 * images synchronously, so the browser can't be used for it.
 */
import type { Bitmap } from "./bitmap";
import { createHuffmanTable, type HuffmanTable, ScanReader, zigzag } from "./jpeg-scan";
import { transformBlock } from "./jpeg-transform";

export interface Component {
  id: number;
  /** Sampling factors: blocks per minimum coded unit, horizontally and vertically. */
  across: number;
  down: number;
  quantization: number;
  /** Size in blocks, without and with padding to whole units. */
  columns: number;
  rows: number;
  paddedColumns: number;
  coefficients: Int16Array;
}

interface Frame {
  width: number;
  height: number;
  isProgressive: boolean;
  across: number;
  down: number;
  components: Component[];
}

interface Tables {
  quantization: Map<number, Uint16Array>;
  direct: Map<number, HuffmanTable>;
  alternating: Map<number, HuffmanTable>;
  restartInterval: number;
  /** Colour transform from the Adobe segment. */
  adobeTransform: number | null;
}

const mostPixels = 2 ** 28;

export const isJpeg = (file: Buffer): boolean => file[0] === 0xff && file[1] === 0xd8;

/** Calls `visit` for each segment. It returns the next offset, or null to stop. */
function walk(
  file: Buffer,
  visit: (marker: number, content: Buffer, end: number) => number | null,
) {
  for (let at = 2; at + 4 <= file.length; ) {
    if (file[at] !== 0xff) {
      at++;
      continue;
    }
    const marker = file[at + 1] ?? 0;
    const isBare = marker === 0 || marker === 0xff || (marker >= 0xd0 && marker <= 0xd8);
    if (isBare) {
      at += marker === 0xff ? 1 : 2;
      continue;
    }
    if (marker === 0xd9) return;
    const end = at + 2 + file.readUInt16BE(at + 2);
    if (end > file.length) return;
    const next = visit(marker, file.subarray(at + 4, end), end);
    if (next === null) return;
    at = next;
  }
}

const isFrame = (marker: number) =>
  marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);

/** Reads the size without decoding the picture. */
export function readJpegSize(file: Buffer): { width: number; height: number } | null {
  let size: { width: number; height: number } | null = null;
  if (!isJpeg(file)) return null;
  walk(file, (marker, content, end) => {
    if (!isFrame(marker) || content.length < 6) return end;
    size = { height: content.readUInt16BE(1), width: content.readUInt16BE(3) };
    return null;
  });
  return size;
}

function readFrame(marker: number, content: Buffer): Frame | null {
  const [precision = 0] = content;
  const height = content.readUInt16BE(1);
  const width = content.readUInt16BE(3);
  const count = content[5] ?? 0;
  const isKnown = marker <= 0xc2 && precision === 8 && [1, 3, 4].includes(count);
  if (!isKnown || width * height === 0 || width * height > mostPixels) return null;
  const described = Array.from({ length: count }, (_, index) => {
    const [id = 0, sampling = 0, quantization = 0] = content.subarray(6 + index * 3);
    return { id, across: sampling >> 4, down: sampling & 15, quantization };
  });
  if (described.some(({ across, down }) => across < 1 || across > 4 || down < 1 || down > 4))
    return null;
  const across = Math.max(...described.map((component) => component.across));
  const down = Math.max(...described.map((component) => component.down));
  const units = { x: Math.ceil(width / (8 * across)), y: Math.ceil(height / (8 * down)) };
  const components = described.map((component) => {
    const paddedColumns = units.x * component.across;
    return {
      ...component,
      columns: Math.ceil(Math.ceil((width * component.across) / across) / 8),
      rows: Math.ceil(Math.ceil((height * component.down) / down) / 8),
      paddedColumns,
      coefficients: new Int16Array(paddedColumns * units.y * component.down * 64),
    };
  });
  return { width, height, isProgressive: marker === 0xc2, across, down, components };
}

function readQuantization(content: Buffer, tables: Tables) {
  for (let at = 0; at < content.length; ) {
    const kind = content[at++] ?? 0;
    const isWide = kind >> 4 > 0;
    const table = new Uint16Array(64);
    for (const place of zigzag) {
      table[place] = isWide ? content.readUInt16BE(at) : (content[at] ?? 0);
      at += isWide ? 2 : 1;
    }
    tables.quantization.set(kind & 15, table);
  }
}

function readHuffman(content: Buffer, tables: Tables) {
  for (let at = 0; at + 17 <= content.length; ) {
    const kind = content[at] ?? 0;
    const lengths = content.subarray(at + 1, at + 17);
    const count = lengths.reduce((sum, number) => sum + number, 0);
    const table = createHuffmanTable(lengths, content.subarray(at + 17, at + 17 + count));
    (kind >> 4 ? tables.alternating : tables.direct).set(kind & 15, table);
    at += 17 + count;
  }
}

/** Decodes one scan and returns its end. */
function readScan(file: Buffer, start: number, content: Buffer, frame: Frame, tables: Tables) {
  const count = content[0] ?? 0;
  const [first = 0, last = 0, precision = 0] = content.subarray(1 + count * 2);
  const parts = Array.from({ length: count }, (_, index) => {
    const [id, kinds = 0] = content.subarray(1 + index * 2);
    const component = frame.components.find((candidate) => candidate.id === id);
    if (!component) throw new Error("A part of the picture is unknown.");
    return {
      component,
      direct: tables.direct.get(kinds >> 4),
      alternating: tables.alternating.get(kinds & 15),
    };
  });
  const reader = new ScanReader(file, start, parts, {
    isProgressive: frame.isProgressive,
    first,
    last: frame.isProgressive ? last : 63,
    isRefinement: precision >> 4 > 0,
    shift: precision & 15,
    restartInterval: tables.restartInterval,
    unitsAcross: Math.ceil(frame.width / (8 * frame.across)),
    unitsDown: Math.ceil(frame.height / (8 * frame.down)),
  });
  return reader.read();
}

export function decodeJpeg(file: Buffer): Bitmap | null {
  if (!isJpeg(file)) return null;
  const tables: Tables = {
    quantization: new Map(),
    direct: new Map(),
    alternating: new Map(),
    restartInterval: 0,
    adobeTransform: null,
  };
  let frame: Frame | null = null;
  let hasScan = false;
  try {
    walk(file, (marker, content, end) => {
      if (isFrame(marker)) {
        frame = readFrame(marker, content);
        return frame && end;
      }
      if (marker === 0xdb) readQuantization(content, tables);
      else if (marker === 0xc4) readHuffman(content, tables);
      else if (marker === 0xdd) tables.restartInterval = content.readUInt16BE(0);
      else if (marker === 0xee && content.toString("latin1", 0, 5) === "Adobe")
        tables.adobeTransform = content[11] ?? 0;
      else if (marker === 0xda && frame) {
        hasScan = true;
        return readScan(file, end, content, frame, tables);
      }
      return end;
    });
  } catch {
    return null;
  }
  return frame && hasScan ? composePicture(frame, tables) : null;
}

/** Converts a component to samples in its own resolution. */
function sampleComponent(component: Component, quantization: Uint16Array): Uint8ClampedArray {
  const { columns, rows, paddedColumns, coefficients } = component;
  const samples = new Uint8ClampedArray(columns * 8 * rows * 8);
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++)
      transformBlock(
        coefficients,
        (row * paddedColumns + column) * 64,
        quantization,
        samples,
        row * 8 * columns * 8 + column * 8,
        columns * 8,
      );
  return samples;
}

/** Maps each column of the picture to a sample, since colours often have a lower resolution. */
function mapColumns(width: number, scale: number): Uint16Array {
  return Uint16Array.from({ length: width }, (_, x) => Math.floor(x * scale));
}

function composePicture(frame: Frame, tables: Tables): Bitmap | null {
  const { width, height, components } = frame;
  const planes = components.flatMap((component) => {
    const quantization = tables.quantization.get(component.quantization);
    if (!quantization) return [];
    return {
      samples: sampleComponent(component, quantization),
      stride: component.columns * 8,
      columns: mapColumns(width, component.across / frame.across),
      scaleY: component.down / frame.down,
    };
  });
  const [first, second = first, third = first, fourth] = planes;
  if (!first || !second || !third || planes.length < components.length) return null;
  const isGray = components.length === 1;
  const isRgb = isGray || tables.adobeTransform === 0 || (fourth && !tables.adobeTransform);
  const pixels = new Uint32Array(width * height);
  // Rounds and clamps to 0–255 faster than code would.
  const color = new Uint8ClampedArray(3);
  for (let y = 0; y < height; y++) {
    const startOf = (plane: typeof first) => Math.floor(y * plane.scaleY) * plane.stride;
    const [row1, row2, row3] = [startOf(first), startOf(second), startOf(third)];
    for (let x = 0; x < width; x++) {
      const one = first.samples[row1 + (first.columns[x] ?? 0)] ?? 0;
      const two = second.samples[row2 + (second.columns[x] ?? 0)] ?? 0;
      const three = third.samples[row3 + (third.columns[x] ?? 0)] ?? 0;
      color[0] = isRgb ? one : one + 1.402 * (three - 128);
      color[1] = isRgb ? two : one - 0.344136 * (two - 128) - 0.714136 * (three - 128);
      color[2] = isRgb ? three : one + 1.772 * (two - 128);
      if (fourth) {
        // CMYK values are stored inverted.
        const black = fourth.samples[startOf(fourth) + (fourth.columns[x] ?? 0)] ?? 0;
        for (let index = 0; index < 3; index++) {
          const value = color[index] ?? 0;
          color[index] = ((isRgb ? value : 255 - value) * black) / 255;
        }
      }
      pixels[y * width + x] =
        0xff000000 | ((color[0] ?? 0) << 16) | ((color[1] ?? 0) << 8) | (color[2] ?? 0);
    }
  }
  return { width, height, pixels };
}
