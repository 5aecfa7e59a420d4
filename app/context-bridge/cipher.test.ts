/*
 * Checks `encrypt` and `decrypt` against Node.js's AES-256-CBC in both directions, then their
 * refusal of unsuitable keys and of data from another key.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { decrypt, encrypt } from "./cipher";

const key = "0123456789abcdef0123456789abcdef";
/**
 * Both are ASCII, so 32 and 16 characters are also 32 and 16 bytes.
 */
const iv = key.slice(0, 16);

test.each([
  ["nothing", ""],
  ["a whole block", "x".repeat(16)],
  ["characters across a block's border", `${"y".repeat(14)}中文🦆`],
  ["a long frame", randomBytes(100_000).toString("base64")],
])("the encryption is compatible with Node.js: %s", (_, text) => {
  const cipher = createCipheriv("aes-256-cbc", key, iv);
  const expected = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
  const encrypted = encrypt(text, key, iv);
  expect(Buffer.from(encrypted).equals(expected)).toBe(true);
  const decipher = createDecipheriv("aes-256-cbc", key, iv);
  expect(decipher.update(encrypted, undefined, "utf8") + decipher.final("utf8")).toBe(text);
  expect(decrypt(encrypted, key, iv)).toBe(text);
});

// The first key still has 32 characters, but "é" takes two bytes in UTF-8, which makes 33.
test.each([
  ["a key with a character outside ASCII", `${key.slice(1)}é`, iv],
  ["a short key", key.slice(16), iv],
  ["a short initialisation vector", key, "short"],
])("decryption rejects %s", (_, wrongKey, wrongIv) => {
  expect(() => encrypt("text", wrongKey, wrongIv)).toThrow();
  // The inner call uses the valid key, so the error can only come from `decrypt`.
  expect(() => decrypt(encrypt("text", key, iv), wrongKey, wrongIv)).toThrow();
});

// Key, vector and text are fixed, so the padding check has the same outcome in every run.
test("text encrypted with another key isn't treated as plain text", () => {
  const encrypted = encrypt("text", key, iv);
  expect(() => decrypt(encrypted, [...key].reverse().join(""), iv)).toThrow();
});
