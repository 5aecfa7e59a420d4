import { decodeBase64 } from "@/utils/base64";

/** The UTF-16 code units of a text; iterating over the text would give code points. */
const unitsOf = (text: string): Uint16Array =>
  new Uint16Array(text.length).map((_, index) => text.charCodeAt(index));

const decoders: Record<string, (text: string) => Uint8Array> = {
  utf8: (text) => new TextEncoder().encode(text),
  base64: decodeBase64,
  base64url: decodeBase64,
  hex: (text) => Uint8Array.from(text.match(/[\da-f]{2}/gi) ?? [], (pair) => parseInt(pair, 16)),
  latin1: (text) => Uint8Array.from(unitsOf(text)),
  utf16le: (text) => new Uint8Array(unitsOf(text).buffer),
};

const otherNames: Record<string, string> = {
  "utf-8": "utf8",
  ascii: "latin1",
  binary: "latin1",
  ucs2: "utf16le",
  "ucs-2": "utf16le",
  "utf-16le": "utf16le",
};

/** Converts a text in the given encoding, or wraps an `ArrayBuffer` without copying it. */
export function bufferFrom(
  data: string | ArrayBuffer | ArrayLike<number>,
  encoding = "utf8",
): Uint8Array {
  if (typeof data !== "string") return new Uint8Array(data);
  const name = encoding.toLowerCase();
  const decode = decoders[otherNames[name] ?? name];
  if (!decode) throw new TypeError(`Unknown encoding: ${encoding}`);
  return decode(data);
}

export function joinBuffers(buffers: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(buffers.reduce((length, buffer) => length + buffer.length, 0));
  let position = 0;
  for (const buffer of buffers) {
    joined.set(buffer, position);
    position += buffer.length;
  }
  return joined;
}
