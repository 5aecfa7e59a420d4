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
 * Elements and an attribute for which the browser works even in an invisible document: it creates
 * shadow trees, or reads all text again for each element inside. No message needs them.
 */
const SLOW =
  /(<\/?)(?:audio|bdi|geolocation|marquee|object|permission|slot|usermedia|video)(?=[\s/>])/gi;
const FOLDED = /(<\/?)(?:details|summary)(?=[\s/>])/gi;
const DIRECTION = /(<[a-z][^<>]*?[\s/"'])dir(?=\s*=)/gi;
/** The browser takes seconds to add the marks of thousands of quotations. */
const QUOTATION = /<(\/?)q(?:\s[^<>]*)?>/gi;

const simplify = (html: string): string =>
  html
    .replace(SLOW, "$1span")
    .replace(FOLDED, "$1div")
    .replace(DIRECTION, "$1data-dir")
    .replace(QUOTATION, (_, end) => (end ? "”" : "“"));

/** Only for reading texts, links and pictures, because some elements are renamed. */
export const parseHTML = (html: string): Document =>
  new DOMParser().parseFromString(simplify(html).replace(FORMATTING, `$1${MARK}`), "text/html");

/** Replaces markup that the parser would multiply or that is slow to create. */
export function tameMarkup(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  if (formats * html.split("<").length < HARMLESS) return simplify(html);
  return parseHTML(html).body.innerHTML.replace(MARKED_NAME, "$1");
}

/** Web pages are read up to this number of tags. */
const MAX_TAGS = 10_000;
const CODE = /<(script|style)\b[^>]*(?:>.*?(?:<\/\1[^>]*>?|$)|$)/gis;

export const hasTooManyTags = (text: string): boolean =>
  text.split("<", MAX_TAGS + 1).length > MAX_TAGS;

/** Parses the beginning of a web page, for reading its metadata. */
export const parseBeginning = (html: string): Document =>
  parseHTML(html.replace(CODE, "").split("<", MAX_TAGS).join("<"));
