/** Markup that takes the browser much longer than its text would: what is beyond the limits becomes text. */

/** Boxes in boxes are laid out again and again. */
const MAX_DEPTH = 50;
export const MAX_COLUMNS = 200;
/** Cells that a table has only because others stretch over them. */
const MAX_SPANNED = 1000;

/** How many of the elements that are slow to create may be in one text. */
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

/** Each row in a line of its own. */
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
