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

/** For reading texts, links and pictures: formatting elements don't have their own names. */
export const parseHTML = (html: string): Document =>
  new DOMParser().parseFromString(html.replace(FORMATTING, `$1${MARK}`), "text/html");

/** Ends formatting that was never closed with its paragraph, where it could do harm. */
export function closeFormatting(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  if (formats * html.split("<").length < HARMLESS) return html;
  return parseHTML(html).body.innerHTML.replace(MARKED_NAME, "$1");
}
