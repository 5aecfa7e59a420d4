/** Decodes the entropy-coded data of one JPEG scan. */
import type { Component } from "./jpeg";

/**
 * Indexed by the next 16 bits. Each entry has the code's length in the high byte and its symbol in
 * the low byte.
 */
export type HuffmanTable = Uint16Array;

export function createHuffmanTable(lengths: Buffer, symbols: Buffer): HuffmanTable {
  const table = new Uint16Array(2 ** 16);
  let code = 0;
  let next = 0;
  lengths.forEach((count, index) => {
    const length = index + 1;
    for (let number = 0; number < count; number++) {
      const first = code << (16 - length);
      table.fill((length << 8) | (symbols[next++] ?? 0), first, first + (1 << (16 - length)));
      code++;
    }
    code <<= 1;
  });
  return table;
}

interface Part {
  component: Component;
  direct?: HuffmanTable;
  alternating?: HuffmanTable;
}

interface Pass {
  isProgressive: boolean;
  /** First and last coefficient of this scan. */
  first: number;
  last: number;
  /** Whether the scan adds one bit of precision to coefficients from earlier scans. */
  isRefinement: boolean;
  shift: number;
  restartInterval: number;
  unitsAcross: number;
  unitsDown: number;
}

/** Position of each coefficient in its block, in zigzag order. */
export const zigzag = Uint8Array.from([
  0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5, 12, 19, 26, 33, 40, 48, 41, 34, 27, 20,
  13, 6, 7, 14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52,
  45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63,
]);

export class ScanReader {
  #bits = 0;
  #bitCount = 0;
  /** Number of following blocks without new coefficients (end-of-band run). */
  #emptyBlocks = 0;
  readonly #predictions: number[];

  constructor(
    private readonly file: Buffer,
    private position: number,
    private readonly parts: Part[],
    private readonly pass: Pass,
  ) {
    this.#predictions = parts.map(() => 0);
  }

  /** Returns the offset of the next segment. */
  read(): number {
    const { restartInterval, unitsAcross, unitsDown } = this.pass;
    const [only] = this.parts;
    // A scan of a single component has no interleaving and no padding blocks.
    const isSingle = this.parts.length === 1 && only;
    const units = isSingle ? only.component.columns * only.component.rows : unitsAcross * unitsDown;
    for (let unit = 0; unit < units; unit++) {
      if (restartInterval > 0 && unit > 0 && unit % restartInterval === 0) this.#restart();
      if (isSingle) {
        const { columns } = only.component;
        this.#readBlock(0, Math.floor(unit / columns), unit % columns);
      } else this.#readUnit(Math.floor(unit / unitsAcross), unit % unitsAcross);
    }
    return this.position;
  }

  #readUnit(row: number, column: number) {
    this.parts.forEach(({ component: { across, down } }, index) => {
      for (let y = 0; y < down; y++)
        for (let x = 0; x < across; x++)
          this.#readBlock(index, row * down + y, column * across + x);
    });
  }

  #restart() {
    this.#bits = 0;
    this.#bitCount = 0;
    this.#emptyBlocks = 0;
    this.#predictions.fill(0);
    const { file } = this;
    while (this.position + 1 < file.length) {
      const marker = file[this.position] === 0xff ? (file[this.position + 1] ?? 0) : 0;
      if (marker >= 0xd0 && marker <= 0xd7) {
        this.position += 2;
        return;
      }
      // A marker of another segment: the rest of this scan is missing.
      if (marker > 0 && marker < 0xff) return;
      this.position++;
    }
  }

  /** Appends zeros at the end of the data. */
  #fill() {
    while (this.#bitCount <= 16) {
      let byte = this.file[this.position] ?? 0;
      if (byte === 0xff) {
        if (this.file[this.position + 1] === 0) this.position += 2;
        else byte = 0;
      } else if (this.position < this.file.length) this.position++;
      this.#bits = ((this.#bits << 8) | byte) & 0xffffff;
      this.#bitCount += 8;
    }
  }

  #readCode(table: HuffmanTable): number {
    if (this.#bitCount < 16) this.#fill();
    const entry = table[(this.#bits >>> (this.#bitCount - 16)) & 0xffff] ?? 0;
    if (entry === 0) throw new Error("The picture is damaged.");
    this.#bitCount -= entry >> 8;
    return entry & 255;
  }

  #readBits(count: number): number {
    if (count === 0) return 0;
    if (this.#bitCount < count) this.#fill();
    this.#bitCount -= count;
    return (this.#bits >>> this.#bitCount) & ((1 << count) - 1);
  }

  /** Negative numbers are stored with a leading zero bit. */
  #readNumber(length: number): number {
    const value = this.#readBits(length);
    return length > 0 && value < 1 << (length - 1) ? value - (1 << length) + 1 : value;
  }

  #readBlock(index: number, row: number, column: number) {
    const part = this.parts[index];
    if (!part) return;
    const { component, direct, alternating } = part;
    const { coefficients, paddedColumns } = component;
    const at = (row * paddedColumns + column) * 64;
    const { first, last, isRefinement, shift } = this.pass;
    if (first === 0) {
      if (isRefinement) {
        coefficients[at] = (coefficients[at] ?? 0) | (this.#readBits(1) << shift);
      } else {
        if (!direct) throw new Error("The picture is damaged.");
        const value = (this.#predictions[index] ?? 0) + this.#readNumber(this.#readCode(direct));
        this.#predictions[index] = value;
        coefficients[at] = value << shift;
      }
    }
    if (last === 0) return;
    if (!alternating) throw new Error("The picture is damaged.");
    const start = Math.max(1, first);
    if (isRefinement) this.#refine(coefficients, at, start, alternating);
    else this.#readFrequencies(coefficients, at, start, alternating);
  }

  #readFrequencies(coefficients: Int16Array, at: number, start: number, table: HuffmanTable) {
    if (this.#emptyBlocks > 0) {
      this.#emptyBlocks--;
      return;
    }
    const { last, shift, isProgressive } = this.pass;
    for (let index = start; index <= last; index++) {
      const code = this.#readCode(table);
      const zeros = code >> 4;
      const length = code & 15;
      if (length > 0) {
        index += zeros;
        coefficients[at + (zigzag[index] ?? 0)] = this.#readNumber(length) << shift;
      } else if (zeros === 15) index += 15;
      else {
        if (isProgressive) this.#emptyBlocks = (1 << zeros) + this.#readBits(zeros) - 1;
        return;
      }
    }
  }

  /** Refines known coefficients by one bit and inserts new ones. */
  #refine(coefficients: Int16Array, at: number, start: number, table: HuffmanTable) {
    const { last, shift } = this.pass;
    const step = 1 << shift;
    let index = start;
    const refineKnown = (place: number) => {
      const value = coefficients[place] ?? 0;
      if (this.#readBits(1) === 1) coefficients[place] = value + (value > 0 ? step : -step);
    };
    while (index <= last && this.#emptyBlocks === 0) {
      const code = this.#readCode(table);
      let zeros = code >> 4;
      let added = 0;
      if ((code & 15) > 0) added = this.#readBits(1) === 1 ? step : -step;
      else if (zeros < 15) {
        this.#emptyBlocks = (1 << zeros) + this.#readBits(zeros);
        break;
      }
      for (; index <= last; index++) {
        const place = at + (zigzag[index] ?? 0);
        if (coefficients[place] !== 0) refineKnown(place);
        else if (zeros === 0) {
          if (added !== 0) coefficients[place] = added;
          index++;
          break;
        } else zeros--;
      }
    }
    if (this.#emptyBlocks === 0) return;
    for (; index <= last; index++) {
      const place = at + (zigzag[index] ?? 0);
      if (coefficients[place] !== 0) refineKnown(place);
    }
    this.#emptyBlocks--;
  }
}
