/** AES-256-CBC with PKCS#7 padding, as used for socket messages. */
import { cbc } from "@noble/ciphers/aes.js";

const encoder = new TextEncoder();
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

interface Keys {
  readonly key: string;
  readonly iv: string;
  readonly bytes: readonly [key: Uint8Array, iv: Uint8Array];
}

/** Cached, because a connection uses the same key for every message. */
let latest: Keys | undefined;

function readKeys(key: string, iv: string): Keys {
  if (latest?.key === key && latest.iv === iv) return latest;
  const bytes = [encoder.encode(key), encoder.encode(iv)] as const;
  // The library accepts shorter keys and then uses a weaker cipher.
  if (bytes[0].length !== 32) throw new RangeError("Invalid key length");
  if (bytes[1].length !== 16) throw new RangeError("Invalid initialization vector");
  latest = { key, iv, bytes };
  return latest;
}

const cipher = (key: string, iv: string) => cbc(...readKeys(key, iv).bytes);

export function encrypt(text: string, key: string, iv: string): Uint8Array<ArrayBuffer> {
  return cipher(key, iv).encrypt(encoder.encode(text));
}

/** Throws when the padding is invalid: wrong key or damaged data. */
export function decrypt(bytes: Uint8Array, key: string, iv: string): string {
  return decoder.decode(cipher(key, iv).decrypt(bytes));
}
