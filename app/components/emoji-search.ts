/**
 * Finds emoji in texts by table lookups. The toolkit's regular expression has thousands of
 * alternatives and takes half a second to compile.
 */
import type { Emoji } from "emoji-toolkit";

export interface EmojiTable {
  readonly emojiList: Readonly<Record<string, Emoji | undefined>>;
  readonly altShortNames: Readonly<Record<string, string | undefined>>;
  /** Characters to canonical shortnames. */
  readonly shortnameLookup: Readonly<Record<string, string | undefined>>;
}

export interface FoundEmoji extends Emoji {
  /** The canonical shortname. */
  readonly shortname: string;
}

/** Tags, and the content of spans and objects, aren't changed. */
const MARKUP = [
  /<object[^>]*>.*?<\/object>/,
  /<span[^>]*>.*?<\/span>/,
  /<(?:object|embed|svg|img|div|span|p|a)[^>]*>/,
];
const SHORTNAME = /:[-+\w]+:/;
/**
 * Matches up to as many characters as the longest emoji has. The table determines how many belong
 * together.
 */
const CHARACTERS =
  /[\d#*]\uFE0F?\u20E3|\p{RI}{2}|[\p{ExtPict}\p{EMod}\p{RI}](?:[\p{ExtPict}\p{EMod}\u{E0020}-\u{E007F}]|\uFE0F|\u200D){0,9}/u;

const createSearch = (...kinds: readonly RegExp[]): RegExp =>
  new RegExp(kinds.map(({ source }) => source).join("|"), "giu");

const SEARCH = {
  shortnames: createSearch(...MARKUP, SHORTNAME),
  characters: createSearch(...MARKUP, CHARACTERS),
} as const;

type Found = readonly [length: number, shortname: string];

const find = <Value>(
  table: Readonly<Record<string, Value | undefined>>,
  key: string,
): Value | undefined => (Object.hasOwn(table, key) ? table[key] : undefined);

function findByName({ emojiList, altShortNames }: EmojiTable, name: string): Found | undefined {
  const shortname = find(emojiList, name) ? name : find(altShortNames, name);
  return shortname === undefined ? undefined : [name.length, shortname];
}

/** Returns the longest emoji at the start of the characters. */
function findByCharacters({ shortnameLookup }: EmojiTable, characters: string): Found | undefined {
  for (const points = [...characters]; points.length > 0; points.pop()) {
    const beginning = points.join("");
    const shortname = find(shortnameLookup, beginning);
    if (shortname !== undefined) return [beginning.length, shortname];
  }
  return undefined;
}

/** Replaces all emoji that are written as shortnames, or as characters. */
export function replaceEmoji(
  text: string,
  table: EmojiTable,
  kind: keyof typeof SEARCH,
  draw: (emoji: FoundEmoji) => string,
): string {
  const search = SEARCH[kind];
  const pieces: string[] = [];
  let done = 0;
  search.lastIndex = 0;
  for (let match = search.exec(text); match; match = search.exec(text)) {
    const { index, 0: candidate } = match;
    if (candidate.startsWith("<")) continue;
    const isName = kind === "shortnames";
    const found = (isName ? findByName : findByCharacters)(table, candidate);
    const emoji = found && find(table.emojiList, found[1]);
    if (!found || !emoji) {
      // Continue within the match, because another emoji can start there.
      const [first = ""] = candidate;
      search.lastIndex = index + (isName ? candidate.length - 1 : first.length || 1);
      continue;
    }
    pieces.push(text.slice(done, index), draw({ ...emoji, shortname: found[1] }));
    done = index + found[0];
    search.lastIndex = done;
  }
  return pieces.length === 0 ? text : pieces.join("") + text.slice(done);
}
