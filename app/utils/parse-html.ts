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

/** The browser creates a shadow tree for each of these elements, even in an invisible document. */
const SLOW = /(<\/?)(?:audio|marquee|video)(?=[\s/>])/gi;
const MARQUEE = /(<\/?)marquee(?=[\s/>])/gi;

/** Only for reading texts, links and pictures, because some elements are renamed. */
export const parseHTML = (html: string): Document =>
  new DOMParser().parseFromString(
    html.replace(SLOW, "$1span").replace(FORMATTING, `$1${MARK}`),
    "text/html",
  );

/** Replaces markup that the parser would multiply or that is slow to create. */
export function tameMarkup(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  if (formats * html.split("<").length < HARMLESS) return html.replace(MARQUEE, "$1span");
  return parseHTML(html).body.innerHTML.replace(MARKED_NAME, "$1");
}
