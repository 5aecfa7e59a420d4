/**
 * The texts of many messages in one string, so that a single search finds a word. Each entry begins
 * with the message's searchable properties. They are encoded as control characters, which users
 * don't type, so that words are only found in texts.
 */
import type { StoredRow } from "@/core/db/database";
import { CONTENT_TYPES } from "@/core/im/chat-message/kinds";
import { toSearchText } from "@/utils/search-text";

const START = "\0";

/**
 * Encodes the lowest four bits of each character. Digits remain distinct. Other characters can be
 * ambiguous, so matches must be checked.
 */
const encode = (value: unknown): string =>
  Array.from(String(value ?? ""), (character) =>
    String.fromCharCode(0x10 | (character.charCodeAt(0) & 0x0f)),
  ).join("");

const decodeNumber = (code: string): number =>
  Number(Array.from(code, (character) => character.charCodeAt(0) & 0x0f).join(""));

/** The last two letters are different for all types. */
const encodeType = (type: unknown): string => encode(String(type ?? "").slice(-2));

const encodeGid = (gid: unknown): string => encode(String(gid ?? "").slice(-4));

/** Returns the text that an entry contains if its message has the given property or word. */
export const clueTo = {
  id: (id: unknown) => `${START}${encode(id)}\x01`,
  sender: (user: unknown) => `\x01${encode(user)}\x02`,
  contentType: (type: unknown) => `\x02${encodeType(type)}\x03`,
  type: (type: unknown) => `\x03${encodeType(type)}\x04`,
  gid: (gid: unknown) => `\x04${encodeGid(gid)}\x05`,
  text: (text: string) => toSearchText(text).replaceAll(START, " "),
} as const;

/**
 * Returns the text in which words are searched. Files, code and links have keywords instead of
 * readable content.
 */
export function getSearchedText({ contentType, content, keys }: StoredRow): string {
  const isText = contentType === CONTENT_TYPES.text || contentType === CONTENT_TYPES.plain;
  const text = isText ? content : keys;
  return typeof text === "string" ? text : "";
}

/** Returns an empty entry for recalled messages, which are never found. */
export function createEntry(row: StoredRow): string {
  const { id, user, contentType, type, gid, deleted } = row;
  if (!id || deleted) return "";
  const types = `\x02${encodeType(contentType)}\x03${encodeType(type)}`;
  const text = clueTo.text(getSearchedText(row));
  return `${START}${encode(id)}\x01${encode(user)}${types}\x04${encodeGid(gid)}\x05${text}`;
}

/** Returns the ids of the entries that contain all clues. */
export function findEntries(entries: string, clues: readonly string[]): number[] {
  const [rarest = START, ...others] = clues.toSorted((a, b) => b.length - a.length);
  const ids: number[] = [];
  for (let found = entries.indexOf(rarest); found >= 0; ) {
    const start = entries.lastIndexOf(START, found);
    const next = entries.indexOf(START, found + 1);
    const end = next < 0 ? entries.length : next;
    const entry = others.length > 0 ? entries.slice(start, end) : "";
    if (others.every((clue) => entry.includes(clue))) {
      ids.push(decodeNumber(entries.slice(start + 1, entries.indexOf("\x01", start))));
    }
    found = next < 0 ? -1 : entries.indexOf(rarest, next);
  }
  return ids;
}
