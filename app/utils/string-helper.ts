import { eastAsianWidth } from "get-east-asian-width";
import { isEmptyString } from "./check-empty";

const BYTE_UNITS = { B: 1, KB: 1024, MB: 1024 ** 2, GB: 1024 ** 3, TB: 1024 ** 4 } as const;
const TIME_UNITS = { MS: 1, S: 1000, MIN: 60_000, H: 3_600_000, D: 86_400_000 } as const;

export type ByteUnit = keyof typeof BYTE_UNITS;

/** Average widths of the printable ASCII characters, relative to a digit's width of 30. */
const GLYPH_WIDTHS: ReadonlyMap<string, number> = new Map(
  (
    [
      [18, "!',.:;il|`"],
      [24, "()I[]fjt{}"],
      [30, '"#$*+-/0123456789<=>?JZ\\^_aceorsxz~'],
      [36, "%&@ABCDEFGHKLNOPQRSTVXYbdghknpquvy"],
      [42, "MUmw"],
      [43, "W"],
    ] as const
  ).flatMap(([width, characters]) => [...characters].map((character) => [character, width])),
);

/**
 * Matches an "@", except in e-mail addresses such as "ann@firm.com". Japanese input methods write it
 * wide.
 */
export const REGEXP_AT = "[@＠](?<!\\w@(?=[\\w-]+\\.\\w))";

/** Matches "@<name>" and captures the name. */
export const REGEXP_AT_USER = "@(#?[_.\\w\\d\\u4e00-\\u9fa5]{1,20})";

const fill = (text: string, name: string, value: unknown): string =>
  text.replaceAll(`{${name}}`, () => String(value));

/**
 * Replaces "{0}", "{1}" … by position, or "{name}" from a single record. Placeholders without a
 * value remain.
 */
export function formatString(text: string, ...values: readonly unknown[]): string {
  const [first] = values;
  if (values.length === 1 && typeof first === "object" && first !== null) {
    return Object.entries(first).reduce(
      (filled, [name, value]) => (value === undefined ? filled : fill(filled, name, value)),
      text,
    );
  }
  return values.reduce<string>(
    (filled, value, index) =>
      value === undefined || value === null ? filled : fill(filled, String(index), value),
    text,
  );
}

const byteUnitFor = (size: number): ByteUnit => {
  if (size < BYTE_UNITS.KB) return "B";
  if (size < BYTE_UNITS.MB) return "KB";
  if (size < BYTE_UNITS.GB) return "MB";
  return size < BYTE_UNITS.TB ? "GB" : "TB";
};

/** Formats a number of bytes: 1536 becomes "1.50KB". */
export function formatBytes(size: number | string, decimals = 2, unit: ByteUnit | "" = ""): string {
  const bytes = typeof size === "number" ? size : Number.parseInt(size, 10);
  if (Number.isNaN(bytes)) return "?KB";
  const shownUnit = unit || byteUnitFor(bytes);
  return `${(bytes / BYTE_UNITS[shownUnit]).toFixed(decimals)}${shownUnit}`;
}

const convertUnits = (text: unknown, units: Readonly<Record<string, number>>): number => {
  const [, digits, unit = ""] = /^(\d+)([A-Z]+)$/.exec(String(text).toUpperCase()) ?? [];
  return Number(digits ?? 0) * (Object.hasOwn(units, unit) ? (units[unit] ?? 0) : 0);
};

/**
 * Parses a size such as "30MB". Returns 0 for any other value, because the settings of an installation
 * can contain anything.
 */
export const convertBytes = (text: unknown): number => convertUnits(text, BYTE_UNITS);

/** Parses a duration such as "30MIN" to milliseconds. Returns 0 if it is invalid. */
export const convertTimes = (text: unknown): number => convertUnits(text, TIME_UNITS);

export const ifEmptyStringThen = <T>(text: string | null | undefined, other: T): string | T =>
  isEmptyString(text) ? other : text;

/** Shortens a text without splitting surrogate pairs. */
export const limitStringLength = (text: string, length: number, suffix = ""): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, "") + suffix : text;

const TURNING_MARKS = /[\u202a-\u202e\u2066-\u2069]/g;

/**
 * Removes invisible characters that change the direction of the following text. They can make a
 * program such as "holiday[…]gnp.exe" look like a picture.
 */
export const withoutTurningMarks = (text: string): string => text.replace(TURNING_MARKS, "");

const MAX_NAME_LENGTH = 1000;

/**
 * Shortens a name or title from other people. The browser takes minutes to lay out 100,000 soft
 * hyphens, even in a single line.
 */
export const limitName = (name: string): string => limitStringLength(name, MAX_NAME_LENGTH);

export const isWideCharacter = (character: string): boolean => {
  const codePoint = character.codePointAt(0);
  return codePoint !== undefined && eastAsianWidth(codePoint) > 1;
};

/** Returns the width in columns: Chinese, Japanese and Korean characters take two. */
export const getAppearanceLength = (text: string): number =>
  [...text].reduce((length, character) => length + (isWideCharacter(character) ? 2 : 1), 0);

/** Returns the average width of an ASCII text, or 0 if it contains other characters. */
export function getAsciiWidth(text: string): number {
  let sum = 0;
  for (const character of text) {
    const width = GLYPH_WIDTHS.get(character);
    if (width === undefined) return 0;
    sum += width;
  }
  return sum;
}

export const checkMobileFormat = (text: string): boolean => /^1\d{10}$/.test(text);

export const checkPhoneFormat = (text: string): boolean => /^(\d{3,4}-?)?\d{7,8}$/.test(text);

export const checkEmailFormat = (text: string): boolean =>
  /^[\w.+'\u4e00-\u9fa5-]+@[\w-]+(\.[\w-]+)+$/.test(text);

const IP_PATTERN = /\b(25[0-5]|2[0-4]\d|[01]?\d?\d)(\.(25[0-5]|2[0-4]\d|[01]?\d?\d)){3}\b/;

/** Whether the text contains an IPv4 address. */
export const isValidIP = (text: string): boolean => IP_PATTERN.test(text);

/** Matches mentions in messages, such as "[@Li Na](@#12)", and captures name and id. */
export const REGEXP_MENTION_LINK = "\\[@((?:(?!\\[@|\\]\\(@#).){1,100})\\]\\(@#(\\d+)\\)";

const MENTION_LINK = new RegExp(REGEXP_MENTION_LINK, "g");

/** Converts mention links back to "@Li Na". */
export function restoreMessageContainAt<T>(text: T): T | string {
  return typeof text === "string" ? text.replace(MENTION_LINK, "@$1") : text;
}

export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

const DEFAULT_SCORES = { matchAll: 100, matchPrefix: 75, include: 50 } as const;

export type SearchScores = { readonly [Kind in keyof typeof DEFAULT_SCORES]: number };

/** Scores a text for a search word; 0 means no match. */
export function caculateScore(
  search: string | null | undefined,
  text: string | null | undefined,
  scores: SearchScores = DEFAULT_SCORES,
): number {
  if (!search || !text) return 0;
  if (text === search) return scores.matchAll;
  if (text.startsWith(search)) return scores.matchPrefix;
  return text.includes(search) ? scores.include : 0;
}

/** Returns the port of a web address, or an empty text. */
export const extractPortFromUrl = (url: string): string =>
  /https?:\/\/[^:/?#]*:(\d{2,5})/i.exec(url)?.[1] ?? "";

const stringHelper = {
  format: formatString,
  formatBytes,
  ifEmptyThen: ifEmptyStringThen,
  limitLength: limitStringLength,
  getAppearanceLength,
  isWideCharacter,
  getAsciiWidth,
  escapeRegExp,
  extractPortFromUrl,
};

export default stringHelper;
