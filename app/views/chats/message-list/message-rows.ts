/** Finds rows in a message list: messages and date dividers. Long lists group them into blocks. */
import { boundsOf } from "@/utils/page-zoom";

const BLOCK = ".app-message-block";

/**
 * Prefix for selectors of rows. Only matches the list's own rows, because untrusted content could
 * imitate one.
 */
export const ROWS = `:is(:scope, :scope > ${BLOCK}) > `;

export const findRow = (flow: Element, id: string): Element | null =>
  flow.querySelector(`${ROWS}#${CSS.escape(id)}`);

const keyOf = (block: Element): number => Number(block.getAttribute("data-key"));

/** Number of blocks before and after a row that count as near. */
const NEAR = 2;

/**
 * Returns the keys of the blocks that are far from a row, the farthest first.
 *
 * @param kept further rows whose blocks count as near
 */
export function listFarBlocks(
  flow: Element,
  row: Element,
  ...kept: readonly (Element | null)[]
): readonly number[] {
  const blocks = [...flow.querySelectorAll(`:scope > ${BLOCK}`)];
  const near = new Set(kept.map((other) => other?.closest(BLOCK)));
  const place = blocks.findIndex((block) => block.contains(row));
  const distanceOf = (block: Element): number => Math.abs(blocks.indexOf(block) - place);
  return blocks
    .filter((block) => distanceOf(block) > NEAR && !near.has(block))
    .sort((a, b) => distanceOf(b) - distanceOf(a))
    .map(keyOf);
}

/**
 * Returns the keys of blocks that aren't rendered although they are in view or within one page of
 * it.
 */
export function listRestingInView(flow: Element): readonly number[] {
  const list = flow.parentElement?.parentElement;
  if (!list) return [];
  const { top, bottom, height } = boundsOf(list);
  return [...flow.querySelectorAll(`:scope > ${BLOCK}.is-resting`)]
    .filter((block) => {
      const place = boundsOf(block);
      return place.top < bottom + height && place.bottom > top - height;
    })
    .map(keyOf);
}

/**
 * Returns the first child that ends below a height. Uses a binary search, because the children are
 * sorted by position.
 */
function findFirstBelow({ children }: Element, height: number): Element | undefined {
  let [from, to] = [0, children.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    const element = children[middle];
    if (element && boundsOf(element).bottom > height) to = middle;
    else from = middle + 1;
  }
  return children[from];
}

/**
 * Returns a walker over all rows as siblings, starting with the first one that ends below a height.
 */
export function walkRows(flow: Element, height: number): TreeWalker {
  const isBlock = (element: Node): boolean => element instanceof Element && element.matches(BLOCK);
  const walker = document.createTreeWalker(flow, NodeFilter.SHOW_ELEMENT, (element) =>
    isBlock(element) ? NodeFilter.FILTER_SKIP : NodeFilter.FILTER_ACCEPT,
  );
  const first = findFirstBelow(flow, height);
  if (first) walker.currentNode = (isBlock(first) && findFirstBelow(first, height)) || first;
  return walker;
}

/**
 * Keeps blocks with selected text rendered while they are out of view. The browser stops doing so
 * when the user reduces a selection, which would then lose those messages.
 */
export function holdSelection(flow: Element): () => void {
  let isHeld = false;
  const mark = (): void => {
    const selection = document.getSelection();
    const range = selection && !selection.isCollapsed ? selection.getRangeAt(0) : null;
    // The event is also triggered by typing, so return early if nothing is selected.
    if (!range && !isHeld) return;
    isHeld = range !== null;
    for (const block of flow.children) {
      block.classList.toggle("has-selection", range?.intersectsNode(block) ?? false);
    }
  };
  document.addEventListener("selectionchange", mark);
  return () => document.removeEventListener("selectionchange", mark);
}
