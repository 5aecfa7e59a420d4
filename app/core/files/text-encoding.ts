/** Detects the encoding of text files. Older Chinese programs use GBK. */
import { analyse } from "chardet";

const FALLBACK = "gbk";
/** Lower confidence values are guesses. */
const SURE = 50;
/** Number of bytes to analyse. A log of 20 MB would take seconds. */
const SAMPLE = 100_000;

export interface DecodedText {
  readonly text: string;
  /** Whether the encoding was detected reliably. */
  readonly isSure: boolean;
}

function decodeWith(encoding: string, bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    // The text doesn't have this encoding, or the browser doesn't support it.
    return undefined;
  }
}

/** Takes bytes around the first non-ASCII character, because encodings don't differ before it. */
function takeSample(bytes: Uint8Array): Uint8Array {
  if (bytes.length <= SAMPLE) return bytes;
  const start = Math.max(
    0,
    bytes.findIndex((byte) => byte > 0x7f),
  );
  return bytes.subarray(start, start + SAMPLE);
}

/** Whether most characters are valid. Logs can be cut within one, or contain data of programs. */
function isDamagedUtf8(sample: Uint8Array): boolean {
  const foreign = new TextDecoder().decode(sample).replace(/\p{ASCII}/gu, "");
  const damaged = foreign.split("\ufffd").length - 1;
  return damaged < foreign.length / 4;
}

export function decodeText(bytes: Uint8Array): DecodedText {
  const utf8 = decodeWith("utf-8", bytes);
  if (utf8 !== undefined) return { text: utf8, isSure: true };
  const sample = takeSample(bytes);
  if (isDamagedUtf8(sample)) return { text: new TextDecoder().decode(bytes), isSure: true };
  const [best] = analyse(sample);
  const text = best && best.confidence >= SURE ? decodeWith(best.name, bytes) : undefined;
  if (text !== undefined) return { text, isSure: true };
  return { text: new TextDecoder(FALLBACK).decode(bytes), isSure: false };
}
