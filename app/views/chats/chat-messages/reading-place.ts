/**
 * Finds and restores the position of a message in a scrolled list. The list itself only keeps its
 * distance from one end, so the text would move when messages are added or removed.
 */
import type { ScrollListHandle } from "@/components/scroll-list";
import { boundsOf } from "@/utils/page-zoom";
import { findRow, walkRows } from "@/views/chats/message-list/message-rows";

export interface ReadingPlace {
  /** Id of the message's element. */
  readonly elementID: string;
  /** Distance from the top of the list to the top of the message, in pixels. */
  readonly offset: number;
}

const isShown = (element: Element): boolean => element.getClientRects().length > 0;

interface Frame {
  readonly list: DOMRect;
  readonly content: DOMRect;
  readonly position: number;
  readonly stickyToBottom: boolean;
}

/** Returns the scrolling element around the messages. Lists on touch screens don't expose it. */
export const findList = (flow: Element | null): HTMLElement | null =>
  flow?.parentElement?.parentElement ?? null;

/** Returns null while the list is hidden. */
function measure({ scrollInfo }: ScrollListHandle, flow: Element): Frame | null {
  const content = flow.parentElement;
  const list = findList(flow);
  if (!list || !content || !isShown(list)) return null;
  const { position, stickyToBottom } = scrollInfo;
  return {
    list: boundsOf(list),
    content: boundsOf(content),
    position,
    stickyToBottom,
  };
}

/**
 * Returns the remaining distance of a scroll animation. All positions are calculated for its end.
 */
const glide = ({ list, content, position, stickyToBottom }: Frame): number =>
  stickyToBottom ? list.bottom + position - content.bottom : list.top - position - content.top;

const topOf = (frame: Frame): number => frame.list.top - glide(frame);

/**
 * Returns the upper edge of the list after its scroll animation, or null while the list is hidden.
 */
export function findTop(scroller: ScrollListHandle, flow: Element): number | null {
  const frame = measure(scroller, flow);
  return frame && topOf(frame);
}

const placeOf = (element: Element, frame: Frame): ReadingPlace => ({
  elementID: element.id,
  offset: boundsOf(element).top + glide(frame) - frame.list.top,
});

/**
 * Returns the first message whose top is in view. A message that begins above the view may change
 * its height there, for example when a picture is loaded or the message is recalled, so it is only
 * used if it fills the whole view.
 *
 * @param sought the message to which the list was scrolled; it is preferred
 */
export function findReadingPlace(
  scroller: ScrollListHandle,
  flow: Element,
  sought: Element | null = null,
): ReadingPlace | null {
  const frame = measure(scroller, flow);
  if (!frame) return null;
  if (sought?.id && findRow(flow, sought.id) === sought) return placeOf(sought, frame);
  const rows = walkRows(flow, topOf(frame));
  let first: ReadingPlace | null = null;
  for (let row: Node | null = rows.currentNode; row instanceof Element; row = rows.nextSibling()) {
    if (!row.id) continue;
    const place = placeOf(row, frame);
    if (place.offset >= frame.list.height) break;
    if (place.offset >= 0) return place;
    first ??= place;
  }
  return first;
}

/**
 * Scrolls a message back to its position before the next paint. Returns false if it isn't in the
 * list.
 */
export function keepReadingPlace(
  scroller: ScrollListHandle,
  flow: Element,
  { elementID, offset }: ReadingPlace,
): boolean {
  const element = findRow(flow, elementID);
  // Apply pending scroll requests first.
  scroller.settle?.();
  const frame = element && measure(scroller, flow);
  if (!frame) return false;
  const { position, stickyToBottom, list } = frame;
  const distance = boundsOf(element).top + glide(frame) - list.top - offset;
  if (Math.abs(distance) < 1) return true;
  scroller.scrollTo(position + (stickyToBottom ? -distance : distance), false);
  scroller.settle?.();
  return true;
}
