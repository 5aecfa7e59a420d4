import { createCipheriv, createDecipheriv } from "node:crypto";

const ALGORITHM = "aes-256-cbc";

/** The whole frame is ciphertext; the session token is the key and begins with the vector. */
export function encipher(text: string, token: string): Buffer {
  const cipher = createCipheriv(ALGORITHM, token, token.slice(0, 16));
  return Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
}

/** The text of a frame, or nothing when another key wrote it. */
export function decipher(frame: Uint8Array, token: string): string | undefined {
  try {
    const decipher = createDecipheriv(ALGORITHM, token, token.slice(0, 16));
    return Buffer.concat([decipher.update(frame), decipher.final()]).toString("utf8");
  } catch {
    return undefined;
  }
}
