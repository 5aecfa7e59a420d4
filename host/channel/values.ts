/**
 * How values travel between pages and the main process: as JSON text with byte arrays beside it.
 * Both sides use this module. Plain data, undefined, dates and byte arrays arrive as they were sent;
 * anything with behaviour of its own is refused, as Electron does.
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
  /** Data that has a member "$" of its own. */
  | { $: "object"; entries: [string, unknown][] };

const isMark = (value: object): value is Mark => Object.hasOwn(value, "$");

function toBytes(data: ArrayBufferView | ArrayBuffer): Bytes {
  if (data instanceof ArrayBuffer) return new Uint8Array(data);
  const { buffer, byteOffset, byteLength } = data;
  if (buffer instanceof ArrayBuffer) return new Uint8Array(buffer, byteOffset, byteLength);
  return new Uint8Array(new Uint8Array(buffer, byteOffset, byteLength));
}

/** The first character says whether the text holds marks, so that plain data is read in one go. */
export function pack(value: readonly unknown[]): Packed {
  const bytes: Bytes[] = [];
  let hasMarks = false;
  const mark = (made: Mark) => {
    hasMarks = true;
    return made;
  };
  const json = JSON.stringify(value, function (this: unknown, key, converted: unknown) {
    // Dates and Node.js's buffers have turned themselves into something else by now.
    const original = (this as Record<string, unknown>)[key];
    if (original === null) return null;
    switch (typeof original) {
      case "undefined":
        return Array.isArray(this) ? mark({ $: "undefined" }) : undefined;
      case "number":
        return Number.isFinite(original) ? original : mark({ $: "number", text: String(original) });
      case "function":
      case "symbol":
      case "bigint":
        throw new TypeError("An object could not be cloned.");
      case "object":
        if (ArrayBuffer.isView(original) || original instanceof ArrayBuffer)
          return mark({ $: "bytes", at: bytes.push(toBytes(original)) - 1 });
        if (original instanceof Date) return mark({ $: "date", time: original.getTime() });
        if (isMark(original)) return mark({ $: "object", entries: Object.entries(original) });
        return converted;
      default:
        return converted;
    }
  });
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

/** One message as a single block: the length of the text, the text, then each byte array with its own. */
export function join({ text, bytes }: Packed): Bytes {
  const parts = [new TextEncoder().encode(text), ...bytes];
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + 4 + part.length, 0));
  const view = new DataView(joined.buffer);
  let at = 0;
  for (const part of parts) {
    view.setUint32(at, part.length);
    joined.set(part, at + 4);
    at += 4 + part.length;
  }
  return joined;
}

export function split(joined: Bytes): Packed {
  const view = new DataView(joined.buffer, joined.byteOffset, joined.byteLength);
  const parts: Bytes[] = [];
  for (let at = 0; at < joined.length; ) {
    const length = view.getUint32(at);
    // A copy: the arrays that people get own their memory and begin at its start.
    parts.push(joined.slice(at + 4, at + 4 + length));
    at += 4 + length;
  }
  const [text, ...bytes] = parts;
  return { text: new TextDecoder().decode(text), bytes };
}
