import { env } from "./env";

/** The last ones turn the reading direction: "holiday[…]gnp.exe" would look like a picture. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const REFUSED = /[/\\\x00-\x1f\x7f\u202a-\u202e\u2066-\u2069]|%(?=[\dA-F]{2})/g;
/** Windows also gives these a meaning, and drops dots and blanks at the end of a name. */
const REFUSED_ON_WINDOWS = /[:*?"<>|]|[. ](?=[. ]*$)/g;

const escapeCharacter = (character: string): string =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`;

/**
 * Makes one harmless file name of a text that may come from anybody: it leads nowhere, and two texts
 * never get the same name. Ordinary names stay as they are.
 */
export function toFileName(text: string): string {
  if (text === "." || text === "..") return text.replaceAll(".", escapeCharacter);
  const name = text.replace(REFUSED, escapeCharacter);
  return env.isWindowsOS ? name.replace(REFUSED_ON_WINDOWS, escapeCharacter) : name;
}
