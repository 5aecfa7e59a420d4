/** AES-256-CBC with PKCS#7 padding for whole messages: the socket's cipher. */
import { cbc } from "@noble/ciphers/aes.js";

const encoder = new TextEncoder();
const decoder = new TextDecoder("utf-8", { ignoreBOM: true });

function cipher(key: string, iv: string) {
  const keyBytes = encoder.encode(key);
  const ivBytes = encoder.encode(iv);
  // The library would take shorter keys too, and use a weaker cipher.
  if (keyBytes.length !== 32) throw new RangeError("Invalid key length");
  if (ivBytes.length !== 16) throw new RangeError("Invalid initialization vector");
  return cbc(keyBytes, ivBytes);
}

export function encrypt(text: string, key: string, iv: string): Uint8Array<ArrayBuffer> {
  return cipher(key, iv).encrypt(encoder.encode(text));
}

/** Fails when the padding is wrong: another key, or damaged data. */
export function decrypt(bytes: Uint8Array, key: string, iv: string): string {
  return decoder.decode(cipher(key, iv).decrypt(bytes));
}
