/** Reads HTML that others wrote, in a document where nothing runs or loads. */

/**
 * Elements that the parser opens anew in each paragraph until their end tags come: of 300 that are never
 * closed and 1,000 paragraphs after them, 7 KB, it makes 300,000 elements, and the window stands still.
 */
const FORMATTING = /(<\/?(?:b|big|code|em|font|i|s|small|strike|strong|tt|u))(?=[\s/>])/gi;
/** Invisible. With it a name is unknown to the parser, which treats the element like any other. */
const MARK = "\u200b";
const MARKED_NAME = new RegExp(`(</?[a-z]+)${MARK}`, "g");

const HARMLESS = 20_000;

/** Each of these is a small page by itself, also in a document that nobody sees. */
const SLOW = /(<\/?)(?:audio|marquee|video)(?=[\s/>])/gi;
const MARQUEE = /(<\/?)marquee(?=[\s/>])/gi;

/** For reading texts, links and pictures: other elements may have different names. */
export const parseHTML = (html: string): Document =>
  new DOMParser().parseFromString(
    html.replace(SLOW, "$1span").replace(FORMATTING, `$1${MARK}`),
    "text/html",
  );

/** Changes what the parser would make far more elements of, or slower ones, than was written. */
export function tameMarkup(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  if (formats * html.split("<").length < HARMLESS) return html.replace(MARQUEE, "$1span");
  return parseHTML(html).body.innerHTML.replace(MARKED_NAME, "$1");
}
