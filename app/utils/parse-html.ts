/** Parses untrusted HTML in a document that doesn't run scripts or load resources. */

/**
 * The parser repeats unclosed formatting elements in each following paragraph: 300 of them and
 * 1,000 paragraphs, 7 KB in total, become 300,000 elements.
 */
const FORMATTING = /(<\/?(?:b|big|code|em|font|i|s|small|strike|strong|tt|u))(?=[\s/>])/gi;
/**
 * An invisible character. It makes the element's name unknown, so the parser doesn't repeat the
 * element.
 */
const MARK = "\u200b";
const MARKED_NAME = new RegExp(`(</?[a-z]+)${MARK}`, "g");

const HARMLESS = 20_000;

/**
 * The browser creates a shadow tree for each of these elements, even in an invisible document. If
 * they are nested, the time grows with the cube of their number.
 */
const MEDIA = /(<\/?)(?:audio|video)(?=[\s/>])/gi;
const FOLDED = /(<\/?)(?:details|summary)(?=[\s/>])/gi;
/** Such elements aren't shown in any case. */
const UNWANTED = /(<\/?)(?:geolocation|marquee|object|permission|usermedia)(?=[\s/>])/gi;
const MAX_MEDIA = 50;
const MAX_FOLDED = 200;

const countOpened = (html: string, tag: RegExp): number =>
  html.match(tag)?.filter((found) => !found.startsWith("</")).length ?? 0;

/** Only for reading texts, links and pictures, because some elements are renamed. */
export const parseHTML = (html: string): Document =>
  new DOMParser().parseFromString(
    html
      .replace(UNWANTED, "$1span")
      .replace(MEDIA, "$1span")
      .replace(FOLDED, "$1div")
      .replace(FORMATTING, `$1${MARK}`),
    "text/html",
  );

/** Replaces markup that the parser would multiply or that is slow to create. */
export function tameMarkup(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  const isHarmless =
    formats * html.split("<").length < HARMLESS &&
    countOpened(html, MEDIA) <= MAX_MEDIA &&
    countOpened(html, FOLDED) <= MAX_FOLDED;
  if (isHarmless) return html.replace(UNWANTED, "$1span");
  return parseHTML(html).body.innerHTML.replace(MARKED_NAME, "$1");
}

/** Longer documents are shown as plain text. */
const MAX_TAGS = 10_000;
const LINE_BREAK = /<br\s*\/?>/gi;
/** Tags other than pictures. One without an end extends to the end of the text. */
const TAG = /<(?!img[\s/>])[a-z/!?][^>]*(?:>|$)/gi;

/**
 * Elements that take their direction from their text. The browser reads all of it again for each
 * element inside, even in an invisible document.
 */
const AUTO_DIRECTION = /<(?:bdi|slot)[\s/>]|[\s/"']dir\s*=\s*["']?[a-z]*(?:auto|&(?!quot;))/i;
const MAX_TAGS_WITH_DIRECTION = 1000;

const maxTagsOf = (html: string): number =>
  AUTO_DIRECTION.test(html) ? MAX_TAGS_WITH_DIRECTION : MAX_TAGS;

/** Such markup is reduced to its text. */
export function hasTooManyTags(html: string): boolean {
  const max = maxTagsOf(html);
  return html.split("<", max + 1).length > max;
}

const CODE = /<(script|style)\b[^>]*(?:>.*?(?:<\/\1[^>]*>?|$)|$)/gis;

/** Parses a web page up to the maximum number of tags, for reading its metadata. */
export function parseBeginning(html: string): Document {
  const markup = html.replace(CODE, "");
  return parseHTML(markup.split("<", maxTagsOf(markup)).join("<"));
}

/** Only for reading texts. The parser would take minutes for a million nested elements. */
export const parseText = (html: string): Document =>
  parseHTML(hasTooManyTags(html) ? html.replace(LINE_BREAK, "\n").replace(TAG, "") : html);
