import { env } from "./env";

/**
 * Includes characters that reverse the text direction: they can make "holiday[…]gnp.exe" look like
 * a picture.
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const REFUSED = /[/\\\x00-\x1f\x7f\u202a-\u202e\u2066-\u2069]/g;
/** Also reserved on Windows, which removes dots and spaces at the end of a name. */
const REFUSED_ON_WINDOWS = /[:*?"<>|]|(?<![. ])[. ]+$/g;

const escapeCharacter = (character: string): string =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`;
const escapeAll = (characters: string): string => Array.from(characters, escapeCharacter).join("");

/** Escapes what a file name can't contain. For names that are suggested to the user. */
export function toValidName(text: string): string {
  if (text === "." || text === "..") return text.replaceAll(".", escapeCharacter);
  const name = text.replace(REFUSED, escapeCharacter);
  return env.isWindowsOS ? name.replace(REFUSED_ON_WINDOWS, escapeAll) : name;
}

/**
 * Escapes an untrusted text so that it is a valid, unique file name without path separators.
 * Ordinary names stay unchanged.
 */
export const toFileName = (text: string): string =>
  toValidName(text.replace(/%(?=[\dA-F]{2})/g, escapeCharacter));
