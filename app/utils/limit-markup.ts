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

export function limitMarkup(root: Element): void {
  limitDepth(root, 0);
  for (const table of root.querySelectorAll("table")) {
    if (isTooWide(table, [...table.querySelectorAll("col")])) unfoldTable(table);
  }
  for (const [selector, count] of ALLOWANCES) {
    for (const element of [...root.querySelectorAll(selector)].slice(count)) {
      replaceWithText(element);
    }
  }
}
