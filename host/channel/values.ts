/**
 * Serialises values for messages between pages and the main process: JSON text plus separate byte
 * arrays. Supports plain data, undefined, dates and byte arrays. Functions are refused, as in
 * Electron.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

export interface Packed {
  text: string;
  bytes: Bytes[];
}

type Mark =
  | { $: "bytes"; at: number }
  | { $: "undefined" }
  | { $: "date"; time: number }
  | { $: "number"; text: string }
  /** An object that has a property "$" itself. */
  | { $: "object"; entries: [string, unknown][] };

const isMark = (value: object): value is Mark => Object.hasOwn(value, "$");

function toBytes(data: ArrayBufferView | ArrayBuffer): Bytes {
  if (data instanceof ArrayBuffer) return new Uint8Array(data);
  const { buffer, byteOffset, byteLength } = data;
  if (buffer instanceof ArrayBuffer) return new Uint8Array(buffer, byteOffset, byteLength);
  return new Uint8Array(new Uint8Array(buffer, byteOffset, byteLength));
}

/**
 * The text's first character tells whether it contains marks. Without them it can be parsed
 * directly.
 */
export function pack(value: readonly unknown[]): Packed {
  const bytes: Bytes[] = [];
  let hasMarks = false;
  const mark = (made: Mark) => {
    hasMarks = true;
    return made;
  };

  /** Replaces values that JSON can't represent by marks. Unchanged objects aren't copied. */
  const prepare = (item: unknown): unknown => {
    switch (typeof item) {
      case "undefined":
        return mark({ $: "undefined" });
      case "number":
        return Number.isFinite(item) ? item : mark({ $: "number", text: String(item) });
      case "function":
      case "symbol":
      case "bigint":
        throw new TypeError("An object could not be cloned.");
      case "object":
        return item === null ? null : prepareObject(item);
      default:
        return item;
    }
  };
  const prepareObject = (item: object): unknown => {
    if (ArrayBuffer.isView(item) || item instanceof ArrayBuffer)
      return mark({ $: "bytes", at: bytes.push(toBytes(item)) - 1 });
    if (item instanceof Date) return mark({ $: "date", time: item.getTime() });
    if (Array.isArray(item)) {
      const prepared = item.map(prepare);
      return prepared.some((member, index) => member !== item[index]) ? prepared : item;
    }
    // Like JSON, leaves out undefined members.
    const entries = Object.entries(item).filter(([, member]) => member !== undefined);
    const prepared = entries.map(([key, member]): [string, unknown] => [key, prepare(member)]);
    if (isMark(item)) return mark({ $: "object", entries: prepared });
    const isChanged = prepared.some(([, member], index) => member !== entries[index]?.[1]);
    return isChanged ? Object.fromEntries(prepared) : item;
  };

  const json = JSON.stringify(value.map(prepare));
  return { text: (hasMarks ? "m" : "p") + json, bytes };
}

export function unpack({ text, bytes }: Packed): unknown[] {
  const restore = (value: unknown): unknown => {
    if (typeof value !== "object" || value === null) return value;
    if (Array.isArray(value)) return value.map(restore);
    if (!isMark(value)) return restoreEntries(Object.entries(value));
    switch (value.$) {
      case "bytes":
        return bytes[value.at];
      case "undefined":
        return undefined;
      case "date":
        return new Date(value.time);
      case "number":
        return Number(value.text);
      case "object":
        return restoreEntries(value.entries);
    }
  };
  const restoreEntries = (entries: [string, unknown][]) =>
    Object.fromEntries(entries.map(([key, item]) => [key, restore(item)]));

  const value: unknown = JSON.parse(text.slice(1));
  const restored = text[0] === "m" ? restore(value) : value;
  if (!Array.isArray(restored)) throw new Error("A message has to be a list.");
  return restored;
}

/** The parts of a message, each preceded by its length. */
export const toBlocks = ({ text, bytes }: Packed): Bytes[] =>
  [new TextEncoder().encode(text), ...bytes].flatMap((part) => {
    const length = new Uint8Array(4);
    new DataView(length.buffer).setUint32(0, part.length);
    return [length, part];
  });

/** Joins all parts, for transports that need a single buffer. */
export function join(packed: Packed): Bytes {
  const blocks = toBlocks(packed);
  const joined = new Uint8Array(blocks.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const block of blocks) {
    joined.set(block, at);
    at += block.length;
  }
  return joined;
}

export function split(joined: Bytes): Packed {
  const view = new DataView(joined.buffer, joined.byteOffset, joined.byteLength);
  const parts: Bytes[] = [];
  for (let at = 0; at < joined.length; ) {
    const length = view.getUint32(at);
    // Copied, so that each array has its own buffer.
    parts.push(joined.slice(at + 4, at + 4 + length));
    at += 4 + length;
  }
  const [text, ...bytes] = parts;
  return { text: new TextDecoder().decode(text), bytes };
}
