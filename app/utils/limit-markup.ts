/** Replaces markup that takes the browser too long to lay out with its text. */

/** The layout time grows with each level. */
const MAX_DEPTH = 50;
export const MAX_COLUMNS = 200;
/** Additional cells that `colspan` and `rowspan` may add. */
const MAX_SPANNED = 1000;

/** Maximum numbers of elements that are slow to create. */
const ALLOWANCES: readonly (readonly [selector: string, count: number])[] = [
  ["audio, video", 5],
  ["button, details, input, meter, progress, select, textarea", 100],
  ["img", 200],
];

/** Matches a character of right-to-left scripts such as Hebrew and Arabic. */
export const FROM_THE_RIGHT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Matches a change to letters or digits of the other direction. */
const TURN = new RegExp(
  `${FROM_THE_RIGHT.source}[^\\p{L}\\p{N}]{0,3}(?!${FROM_THE_RIGHT.source})[\\p{L}\\p{N}]`,
  "gu",
);
/** The layout time grows with the square of their number. */
const MAX_TURNS = 3000;
/** Beside letters from the right, each bracket is compared with all others. */
const BRACKET = /[\p{Ps}\p{Pe}]/gu;
const MAX_BRACKETS = 30_000;
/** Elements with a fixed direction are separate in this respect. */
const FIXED_PART = /.{1,2000}/gsu;

/**
 * The browser shapes and measures the text between two elements as a whole, and parts of it again
 * for each line. That takes minutes for a million Arabic letters, or Chinese ones with spaces.
 */
const LONGEST_PIECE = 200;
/** Runs of skin tones or soft hyphens, which take much longer than letters. */
export const SLOW_RUN = /(?:\u00ad|\p{EMod}){50}/u;
const LONGEST_SLOW_PIECE = 50;
/** Words of Latin letters, such as keys, don't take long. */
const NOT_LATIN = /[^\0-\u024f]/;
const LAST_WORD = /\s\S*$/;
/** Continues a character or a Latin word, or is punctuation that doesn't begin a line. */
const CONTINUES = /[\p{M}\p{Pe}\p{Pf}\p{Po}\w\udc00-\udfff]|\u200d/u;
const MOST_CONTINUED = 20;

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;
const sum = (numbers: readonly number[]): number => numbers.reduce((total, one) => total + one, 0);

function replaceWithText(element: Element): void {
  element.replaceWith(
    element.getAttribute("alt") ?? element.getAttribute("src") ?? element.textContent,
  );
}

function limitDepth(parent: Element, depth: number): void {
  for (const element of [...parent.children]) {
    if (depth === MAX_DEPTH) replaceWithText(element);
    else limitDepth(element, depth + 1);
  }
}

function isTooWide({ rows }: HTMLTableElement, columns: readonly HTMLTableColElement[]): boolean {
  if (sum(columns.map(({ span }) => span)) > MAX_COLUMNS) return true;
  let spanned = 0;
  for (const { cells } of rows) {
    if (cells.length > MAX_COLUMNS) return true;
    const spans = Array.from(cells, ({ colSpan, rowSpan }) => colSpan * rowSpan - 1);
    spanned += sum(spans);
    if (spanned > MAX_SPANNED) return true;
  }
  return false;
}

/** Writes each row of the table on its own line. */
function unfoldTable(table: HTMLTableElement): void {
  const lines = Array.from(table.rows, ({ cells }) =>
    Array.from(cells, ({ textContent }) => textContent).join(" "),
  );
  const { ownerDocument: page } = table;
  table.replaceWith(...lines.flatMap((line) => [page.createElement("br"), line]));
}

/** Reduces markup to its text, with line breaks as characters. */
export function readLines(root: Element): string {
  for (const picture of root.querySelectorAll("img")) picture.replaceWith(picture.alt);
  for (const line of root.querySelectorAll("br")) line.replaceWith("\n");
  return root.textContent;
}

const takesLongToTurn = (text: string): boolean =>
  count(text, TURN) > MAX_TURNS ||
  (FROM_THE_RIGHT.test(text) && count(text, BRACKET) > MAX_BRACKETS);

/** Shows a text in one direction if finding its directions would take too long. */
function limitTurns(root: Element): void {
  if (!takesLongToTurn(root.textContent)) return;
  const text = readLines(root).replace(DIRECTION_MARKS, "");
  const parts = text.match(FIXED_PART)?.map((part) => {
    const line = root.ownerDocument.createElement("bdo");
    line.dir = "ltr";
    line.style.setProperty("white-space-collapse", "preserve");
    line.textContent = part;
    return line;
  });
  root.replaceChildren(...(parts ?? []));
}

function findBreak(text: string, start: number): number {
  let place = start;
  while (place < start + MOST_CONTINUED && CONTINUES.test(text.charAt(place))) place++;
  return place;
}

/** Returns where to divide a text before a position: after white space if possible, or never. */
function findPlace(text: string, start: number, end: number): number | undefined {
  const piece = text.slice(start, end);
  const space = piece.search(LAST_WORD);
  if (space >= 0) return start + space + 1;
  return NOT_LATIN.test(piece) ? findBreak(text, end) : undefined;
}

/** Divides long texts, without a visible difference unless there is no white space. */
export function divideTexts(root: Element): void {
  const { ownerDocument: page, textContent } = root;
  const longest = SLOW_RUN.test(textContent) ? LONGEST_SLOW_PIECE : LONGEST_PIECE;
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) if (walker.currentNode instanceof Text) texts.push(walker.currentNode);
  // The length of the last word so far, because it can consist of thousands of elements.
  let length = 0;
  for (const text of texts) {
    const { data } = text;
    const places = [0];
    let start = -length;
    while (start + longest < data.length) {
      const end = start + longest;
      const place = findPlace(data, Math.max(start, 0), end);
      if (place !== undefined) places.push(place);
      start = place ?? end;
    }
    const rest = data.slice(Math.max(start, 0));
    const space = rest.search(LAST_WORD);
    length = space < 0 ? data.length - start : rest.length - space - 1;
    if (places.length === 1) continue;
    const pieces = places.map((place, order) => data.slice(place, places[order + 1]));
    text.replaceWith(...pieces.flatMap((piece) => [piece, page.createElement("wbr")]).slice(0, -1));
  }
}

export function limitMarkup(root: Element): void {
  limitTurns(root);
  limitDepth(root, 0);
  for (const table of root.querySelectorAll("table")) {
    if (isTooWide(table, [...table.querySelectorAll("col")])) unfoldTable(table);
  }
  for (const [selector, count] of ALLOWANCES) {
    for (const element of [...root.querySelectorAll(selector)].slice(count)) {
      replaceWithText(element);
    }
  }
  divideTexts(root);
}
