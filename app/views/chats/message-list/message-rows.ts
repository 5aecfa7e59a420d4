/** The rows of a chat's flow: messages, and the dates between them. Those of long chats lie in blocks. */
import { boundsOf } from "@/utils/page-zoom";

const BLOCK = ".app-message-block";

/** Before a row's own selector. What others wrote may look like a row: only the flow's own ones count. */
export const ROWS = `:is(:scope, :scope > ${BLOCK}) > `;

export const findRow = (flow: Element, id: string): Element | null =>
  flow.querySelector(`${ROWS}#${CSS.escape(id)}`);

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
