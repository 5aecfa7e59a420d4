/** Changes markup that takes the browser too long to lay out. */

/**
 * The browser shapes and measures the text between two elements as a whole, and parts of it again
 * for each line. That takes seconds for long texts without spaces, such as Arabic, or skin tones.
 */
const LONG = 2000;
/** Ends after white space if possible. Latin words, such as keys, aren't divided. */
const PIECE =
  /.{1,100}(?:(?<=\s)|$)|[!-\u024f]+|.{1,100}(?![\w\p{M}\p{P}\p{EMod}\u200d])|.{1,100}/gsu;

/** Matches characters of right-to-left scripts such as Hebrew and Arabic. */
export const FROM_THE_RIGHT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/u;

/**
 * Returns whether the direction changes more often than in any real text. Each change takes time to
 * lay out.
 */
const turnsTooOften = (text: string): boolean =>
  text.split(FROM_THE_RIGHT).length > Math.max(4000, text.length / 4);

/** Shows a text in one direction. */
function stopTurns(text: Text): void {
  const line = text.ownerDocument.createElement("bdo");
  line.dir = "ltr";
  text.replaceWith(line);
  line.append(text);
}

export function divideTexts(root: Element): void {
  if (root.textContent.length <= LONG) return;
  const { ownerDocument: page } = root;
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) if (walker.currentNode instanceof Text) texts.push(walker.currentNode);
  const isTurning = turnsTooOften(root.textContent);
  for (const text of texts) {
    if (isTurning) stopTurns(text);
    const [first = "", ...rest] = text.data.match(PIECE) ?? [];
    // Lines of code have their own breaks.
    if (rest.length === 0 || text.parentElement?.closest("pre")) continue;
    text.replaceWith(first, ...rest.flatMap((piece) => [page.createElement("wbr"), piece]));
  }
}
