/*
 * Compares `bufferFrom` with Node.js for each listed encoding, including surrogate pairs,
 * base64url without padding and hex in mixed case.
 */
import { expect, test } from "vitest";
import { bufferFrom } from "./bytes";

test.each([
  ["utf8", "中文 👋"],
  ["utf16le", "中文 👋"],
  ["latin1", "é 👋"],
  ["base64", "5Lit5paHIA=="],
  ["base64url", "5Lit5paHIA"],
  ["hex", "00ff7F"],
] as const)("a text in %s is converted to the same bytes as in Node.js", (encoding, text) => {
  expect(bufferFrom(text, encoding)).toEqual(new Uint8Array(Buffer.from(text, encoding)));
});
