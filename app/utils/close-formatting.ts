/** Elements that the parser opens anew in each paragraph until their end tags come. */
const FORMATTING = /(<\/?)(?=(?:b|big|code|em|font|i|s|small|strike|strong|tt|u)[\s/>])/gi;
const MARK = "krt-other-";
const HARMLESS = 20_000;

/**
 * Ends formatting that was never closed with its paragraph, where it could matter: of 300 such tags and
 * 1,000 paragraphs after them, 7 KB, the parser makes 300,000 elements, and the window stands still.
 */
export function closeFormatting(html: string): string {
  const formats = html.match(FORMATTING)?.length ?? 0;
  if (formats * html.split("<").length < HARMLESS) return html;
  // Under names that it doesn't know, the parser treats them like any element.
  const marked = html.replace(FORMATTING, `$1${MARK}`);
  const { body } = new DOMParser().parseFromString(marked, "text/html");
  return body.innerHTML.replaceAll(MARK, "");
}
