/**
 * Which message stands where in a scrolled list. The list itself keeps its distance from one end;
 * with this a reader's text stays where it is, whatever comes before or after it.
 */
import type { ScrollListHandle } from "@/components/scroll-list";
import { boundsOf } from "@/utils/page-zoom";
import { findRow, walkRows } from "@/views/chats/message-list/message-rows";

export interface ReadingPlace {
  /** Of the message's element. */
  readonly elementID: string;
  /** From the list's top to the message's, in pixels. */
  readonly offset: number;
}

const isShown = (element: Element): boolean => element.getClientRects().length > 0;

interface Frame {
  readonly list: DOMRect;
  readonly content: DOMRect;
  readonly position: number;
  readonly stickyToBottom: boolean;
}

/** The box that the flow moves in. Lists on touch screens don't tell theirs. */
export const findList = (flow: Element | null): HTMLElement | null =>
  flow?.parentElement?.parentElement ?? null;

/** Nothing while the list is hidden. */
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

/** How far the content still has to glide: positions count from where it will be. */
const glide = ({ list, content, position, stickyToBottom }: Frame): number =>
  stickyToBottom ? list.bottom + position - content.bottom : list.top - position - content.top;

const topOf = (frame: Frame): number => frame.list.top - glide(frame);

/** Where the list's upper edge will be among its elements as they stand now; nothing while it is hidden. */
export function findTop(scroller: ScrollListHandle, flow: Element): number | null {
  const frame = measure(scroller, flow);
  return frame && topOf(frame);
}

const placeOf = (element: Element, frame: Frame): ReadingPlace => ({
  elementID: element.id,
  offset: boundsOf(element).top + glide(frame) - frame.list.top,
});

/**
 * The first message that begins in view. Of one that began further up nobody sees how long it is, and a
 * picture that arrives there or a recall changes that: it counts only where it fills the view.
 *
 * @param sought the message that the list was moved for: then that one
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

/** Puts a message back to its place, before anything is painted; false when it isn't there. */
export function keepReadingPlace(
  scroller: ScrollListHandle,
  flow: Element,
  { elementID, offset }: ReadingPlace,
): boolean {
  const element = findRow(flow, elementID);
  // What was asked of the list already comes first.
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
