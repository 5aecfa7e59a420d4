/** Changes markup that takes the browser too long to lay out. */

/** The layout time grows with each level. */
const MAX_DEPTH = 50;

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

function limitDepth(parent: Element, depth: number): void {
  for (const element of [...parent.children]) {
    if (depth === MAX_DEPTH) element.replaceWith(element.textContent);
    else limitDepth(element, depth + 1);
  }
}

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

function divideTexts(root: Element): void {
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

/** Each row has all columns of its table, so thousands of both take seconds. */
const MAX_COLUMNS = 200;
const MANY_CELLS = 1000;

function limitTables(root: Element): void {
  for (const cell of root.querySelectorAll(`tr > :nth-child(n + ${MAX_COLUMNS + 1})`)) {
    cell.replaceWith(cell.textContent);
  }
  const cells = root.querySelectorAll("td, th");
  if (cells.length < MANY_CELLS) return;
  for (const cell of cells) {
    cell.removeAttribute("colspan");
    cell.removeAttribute("rowspan");
  }
}

export function limitMarkup(root: Element): void {
  limitDepth(root, 0);
  limitTables(root);
  if (root.textContent.length > LONG) divideTexts(root);
}
