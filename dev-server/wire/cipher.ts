import { createCipheriv, createDecipheriv } from "node:crypto";

const ALGORITHM = "aes-256-cbc";

/** The session token is the key, and its first half the initialisation vector. */
export function encipher(text: string, token: string): Buffer {
  const cipher = createCipheriv(ALGORITHM, token, token.slice(0, 16));
  return Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
}

/** Returns undefined if the frame was encrypted with another key. */
export function decipher(frame: Uint8Array, token: string): string | undefined {
  try {
    const decipher = createDecipheriv(ALGORITHM, token, token.slice(0, 16));
    return Buffer.concat([decipher.update(frame), decipher.final()]).toString("utf8");
  } catch {
    return undefined;
  }
}
