/**
 * Position and size of a scroll list. Positions are measured from the sticky edge: a list that
 * sticks to its bottom is at 0 when it shows its last row.
 */
export interface ScrollInfo {
  readonly stickyToBottom: boolean;
  readonly clientHeight: number;
  readonly scrollHeight: number;
  readonly position: number;
  /** Whether the content is higher than the list. */
  readonly scrollbarShowed: boolean;
  readonly isStickiedAtBegin: boolean;
  readonly isStickiedAtEnd: boolean;
  readonly isAtTop: boolean;
  readonly isAtBottom: boolean;
  /** Height and offset of the scrollbar's thumb, if the list draws its own. */
  readonly scrollbarHeight?: number;
  readonly scrollbarPosition?: number;
  /** Only for native scrolling. */
  readonly scrollTop?: number;
}

export const INITIAL_SCROLL_INFO: ScrollInfo = {
  stickyToBottom: false,
  clientHeight: 0,
  scrollHeight: 0,
  position: 0,
  scrollbarShowed: false,
  isStickiedAtBegin: true,
  isStickiedAtEnd: true,
  isAtTop: true,
  isAtBottom: true,
};

export type ScrollMeasures = Pick<ScrollInfo, "stickyToBottom" | "clientHeight" | "scrollHeight">;

export const largestPosition = ({
  clientHeight,
  scrollHeight,
}: Pick<ScrollMeasures, "clientHeight" | "scrollHeight">): number =>
  Math.max(0, Math.floor(scrollHeight - clientHeight));

/** Limits a position to the scrollable range. Without a position, returns the current one. */
export function reachablePosition(
  target: number | undefined,
  previous: number,
  largest: number,
): number {
  const wanted = target === undefined || Number.isNaN(target) ? previous : Math.floor(target);
  return Math.max(0, Math.min(wanted, largest));
}

/** Calculates the scroll information from sizes and position. */
export function describeScroll(measures: ScrollMeasures, position: number): ScrollInfo {
  const largest = largestPosition(measures);
  const isStickiedAtBegin = position <= 0;
  const isStickiedAtEnd = position >= largest;
  const { stickyToBottom } = measures;
  return {
    ...measures,
    position,
    scrollbarShowed: largest > 0,
    isStickiedAtBegin,
    isStickiedAtEnd,
    isAtTop: stickyToBottom ? isStickiedAtEnd : isStickiedAtBegin,
    isAtBottom: stickyToBottom ? isStickiedAtBegin : isStickiedAtEnd,
  };
}

/** Returns height and offset of the scrollbar's thumb. */
export function thumbOf(info: ScrollInfo, minHeight: number) {
  if (!info.scrollbarShowed) return { scrollbarHeight: 0, scrollbarPosition: 0 };
  const { clientHeight, scrollHeight, position } = info;
  const scrollbarHeight = Math.floor(Math.max(minHeight, clientHeight ** 2 / scrollHeight));
  const room = Math.max(0, clientHeight - scrollbarHeight);
  return { scrollbarHeight, scrollbarPosition: (room * position) / largestPosition(info) };
}

/** Returns the distance that the content moves per pixel of the thumb. */
export function contentPerThumb(info: ScrollInfo): number {
  const room = info.clientHeight - (info.scrollbarHeight ?? 0);
  return room > 0 ? largestPosition(info) / room : 0;
}

const LINE = 40;

/** Distance that a key scrolls down, by key code. */
const KEY_MOVES: Readonly<Record<string, (page: number) => number>> = {
  PageUp: (page) => -page,
  PageDown: (page) => page,
  Space: (page) => page,
  ArrowUp: () => -LINE,
  ArrowDown: () => LINE,
  Home: () => Number.NEGATIVE_INFINITY,
  End: () => Number.POSITIVE_INFINITY,
};

export const isScrollKey = (code: string): boolean => Object.hasOwn(KEY_MOVES, code);

/** Returns the position after a key press, or the current one if the key doesn't scroll. */
export function positionAfterKey(code: string, info: ScrollInfo, pageRatio = 0.8): number {
  const down = KEY_MOVES[code]?.(info.clientHeight * pageRatio) ?? 0;
  const target = info.position + (info.stickyToBottom ? -down : down);
  return reachablePosition(target, info.position, largestPosition(info));
}

export interface ScrollToElementOptions {
  /** "smooth" animates; other values don't. */
  readonly behavior?: string;
  readonly block?: "start" | "end" | "center" | "nearest";
  /** Doesn't scroll if the element is completely visible. */
  readonly ifNeed?: boolean;
  /** Distance between the element and the list's edge. */
  readonly offset?: number;
}

interface Span {
  readonly top: number;
  readonly bottom: number;
}

/** Returns how far the content must move up to show an element, or 0. */
export function distanceToShow(
  element: Span,
  list: Span,
  { block = "start", ifNeed = true, offset = 0 }: ScrollToElementOptions,
): number {
  const above = element.top - list.top;
  const below = list.bottom - element.bottom;
  if (ifNeed && above >= 0 && below >= 0) return 0;
  const room = list.bottom - list.top - (element.bottom - element.top);
  const center = above - Math.round(room / 2);
  // Positions are whole pixels. The element must not lose the rest at the edge, because a list only
  // grows when what follows its last row is visible.
  const toStart = above && Math.floor(above - offset);
  const toEnd = below && Math.ceil(offset - below);
  switch (block) {
    case "start":
      return toStart;
    case "end":
      return toEnd;
    case "center":
      return room > 0 ? center && center - offset : toStart;
    case "nearest":
      return above < below ? toStart : toEnd;
    default:
      return 0;
  }
}
