/** Texts of unknown origin: older programs in China write GBK without saying so. */
import { analyse } from "chardet";

const FALLBACK = "gbk";
/** Below this, the detector only guesses. */
const SURE = 50;
/** Enough bytes to tell by: a log of 20 MB would take seconds. */
const SAMPLE = 100_000;

export interface DecodedText {
  readonly text: string;
  /** The encoding was recognised. */
  readonly isSure: boolean;
}

function decodeWith(encoding: string, bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    // Not this one, or one that the engine doesn't know.
    return undefined;
  }
}

/** What differs between encodings may begin late. */
function takeSample(bytes: Uint8Array): Uint8Array {
  if (bytes.length <= SAMPLE) return bytes;
  const start = Math.max(
    0,
    bytes.findIndex((byte) => byte > 0x7f),
  );
  return bytes.subarray(start, start + SAMPLE);
}

export function decodeText(bytes: Uint8Array): DecodedText {
  const utf8 = decodeWith("utf-8", bytes);
  if (utf8 !== undefined) return { text: utf8, isSure: true };
  const [best] = analyse(takeSample(bytes));
  const text = best && best.confidence >= SURE ? decodeWith(best.name, bytes) : undefined;
  if (text !== undefined) return { text, isSure: true };
  return { text: new TextDecoder(FALLBACK).decode(bytes), isSure: false };
}
