/** The rows of a chat's flow: messages, and the dates between them. Those of long chats lie in blocks. */
import { boundsOf } from "@/utils/page-zoom";

const BLOCK = ".app-message-block";

/** Before a row's own selector. What others wrote may look like a row: only the flow's own ones count. */
export const ROWS = `:is(:scope, :scope > ${BLOCK}) > `;

export const findRow = (flow: Element, id: string): Element | null =>
  flow.querySelector(`${ROWS}#${CSS.escape(id)}`);

const keyOf = (block: Element): number => Number(block.getAttribute("data-key"));

/** So many blocks before and after a row are near it. */
const NEAR = 2;

/**
 * The keys of the blocks that are far from a row, the farthest first.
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

/** The keys of the blocks that aren't drawn though they are in view, or would be after the next page key. */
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

/** They stand below one another: the first one that ends below a height. */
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

/** All rows in their order, as siblings, from the first one that ends below a height. */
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
 * Keeps what is selected drawn while it is out of sight. The browser itself stops doing so once somebody
 * takes back a bit of a selection, which then loses the messages out of sight.
 */
export function holdSelection(flow: Element): () => void {
  let isHeld = false;
  const mark = (): void => {
    const selection = document.getSelection();
    const range = selection && !selection.isCollapsed ? selection.getRangeAt(0) : null;
    // The caret moves with each letter that somebody types.
    if (!range && !isHeld) return;
    isHeld = range !== null;
    for (const block of flow.children) {
      block.classList.toggle("has-selection", range?.intersectsNode(block) ?? false);
    }
  };
  document.addEventListener("selectionchange", mark);
  return () => document.removeEventListener("selectionchange", mark);
}
