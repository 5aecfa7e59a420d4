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

/** Beginnings of the tags that aren't changed. */
const TAG = /<(?:object|embed|svg|img|div|span|p|a)/;
const TAG_END = />/g;
const LINE_END = /[\n\r\u2028\u2029]/g;
/** The content of these elements isn't changed either, if it is on one line. */
const CLOSING_TAGS: Readonly<Record<string, RegExp>> = {
  "<object": /<\/object>/gi,
  "<span": /<\/span>/gi,
};
/**
 * The only other letter in a shortname is that of ":piñata:". Between two pairs of colons, a name is
 * code, as in "std::map::iterator", unless the next word can be a shortname, too.
 */
const SHORTNAME = /(?!(?<=:):[-+\wñ]+::(?![-+\wñ]+:)\w):[-+\wñ]+:/;
/** IPv6 and MAC addresses, whose groups can look like shortnames. They aren't in the table. */
const ADDRESS =
  /:?(?:(?:[\da-f]{1,4}:){7}[\da-f]{1,4}|(?:[\da-f]{2}[-:]){5}[\da-f]{2}|(?:[\da-f]{4}\.){2}[\da-f]{4})/;
/**
 * Matches up to as many characters as the longest emoji has. The table determines how many belong
 * together.
 */
const CHARACTERS =
  /[\d#*]\uFE0F?\u20E3|\p{RI}{2}|[\p{ExtPict}\p{EMod}\p{RI}](?:[\p{ExtPict}\p{EMod}\u{E0020}-\u{E007F}]|\uFE0F|\u200D){0,9}/u;

const createSearch = ({ source }: RegExp): RegExp => new RegExp(`${TAG.source}|${source}`, "giu");

const SEARCH = {
  shortnames: createSearch(new RegExp(`${ADDRESS.source}|${SHORTNAME.source}`)),
  characters: createSearch(CHARACTERS),
} as const;

/**
 * Returns a function that finds the end of markup by the position and beginning of its tag. It must
 * be called in the order of the text, which is then searched only once: texts can contain thousands
 * of tags without an end.
 */
function createMarkupSearch(text: string): (index: number, tag: string) => number {
  const found = new Map<RegExp, { readonly start: number; readonly end: number }>();
  const findNext = (search: RegExp, from: number): number => {
    const last = found.get(search);
    if (last && last.start >= from) return last.end;
    search.lastIndex = from;
    const start = search.exec(text)?.index ?? Number.POSITIVE_INFINITY;
    const end = Number.isFinite(start) ? search.lastIndex : start;
    found.set(search, { start, end });
    return end;
  };
  return (index, tag) => {
    const tagEnd = findNext(TAG_END, index);
    const closingTag = CLOSING_TAGS[tag.toLowerCase()];
    if (!closingTag || !Number.isFinite(tagEnd)) return tagEnd;
    const end = findNext(closingTag, tagEnd);
    return end < findNext(LINE_END, tagEnd) ? end : tagEnd;
  };
}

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
  const findMarkupEnd = createMarkupSearch(text);
  const pieces: string[] = [];
  let done = 0;
  search.lastIndex = 0;
  for (let match = search.exec(text); match; match = search.exec(text)) {
    const { index, 0: candidate } = match;
    if (candidate.startsWith("<")) {
      const end = findMarkupEnd(index, candidate);
      if (Number.isFinite(end)) search.lastIndex = end;
      continue;
    }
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
