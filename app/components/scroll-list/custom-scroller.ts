import { isKeyboardInUse } from "@/components/keys";
import { boundsOf, getPageZoom } from "@/utils/page-zoom";
import { movesInnerBox } from "./inner-box";
import {
  contentPerThumb,
  describeScroll,
  distanceToShow,
  INITIAL_SCROLL_INFO,
  largestPosition,
  positionAfterKey,
  reachablePosition,
  type ScrollInfo,
  type ScrollToElementOptions,
  thumbOf,
} from "./scroll-info";

/** Movements with shorter pauses are continuous and aren't animated. */
const RAPID_TIME = 100;
/** Wheel events with shorter pauses belong to the same turn. */
const WHEEL_PAUSE = 300;
const FLING_REACH = 300;
const FLING_TIME = 650;

export interface ScrollerOptions {
  readonly minScrollbarHeight: number;
  readonly scrollPageRatio: number | undefined;
  readonly scrollbarHideDelay: number;
  readonly showScrollbarAfterShow: boolean;
  readonly animateOnClickScrollbar: boolean;
  readonly wheelSpeed: number;
  readonly onScroll?: ((info: ScrollInfo, previous: ScrollInfo) => void) | undefined;
  readonly onScrollToEnd?: ((info: ScrollInfo, previous: ScrollInfo) => void) | undefined;
}

export interface ScrollerElements {
  readonly list: HTMLElement;
  readonly content: HTMLElement;
  readonly track: HTMLElement;
  readonly thumb: HTMLElement;
}

interface Touch {
  readonly startHeight: number;
  readonly startTime: number;
  readonly isOnThumb: boolean;
  lastHeight: number;
}

/** Hidden elements can't be measured. */
const isHidden = (element: HTMLElement): boolean => element.getClientRects().length === 0;

/**
 * Scrolls the content of a list by changing its position. Bypasses React, so that
 * scrolling doesn't rerender components.
 */
export default class CustomScroller {
  info = INITIAL_SCROLL_INFO;
  options: ScrollerOptions;
  elements: ScrollerElements | null = null;

  #request: { readonly target: number | undefined; readonly animate: boolean } | null = null;
  #frame = 0;
  /** Whether the list was hidden at the last measurement. It then isn't animated. */
  #wasHidden = false;
  /** Whether the content is shown at another position until the next update. */
  #isGapClosed = false;
  #lastMove = Number.NEGATIVE_INFINITY;
  #lastWheel = Number.NEGATIVE_INFINITY;
  /**
   * Whether the wheel turn started over an inner scroll box. The list then doesn't scroll when that
   * box reaches its end.
   */
  #isTurnOfBox = false;
  #hideTimer = 0;
  #flingTimer = 0;
  #touch: Touch | null = null;
  #drag: AbortController | null = null;

  constructor(options: ScrollerOptions) {
    this.options = options;
  }

  /** Returns a function that stops scrolling. */
  start(elements: ScrollerElements, stickyToBottom: boolean): () => void {
    const { list, content, track, thumb } = elements;
    this.elements = elements;
    if (this.info.stickyToBottom !== stickyToBottom) {
      this.info = { ...INITIAL_SCROLL_INFO, stickyToBottom };
      for (const { style } of [content, thumb]) Object.assign(style, { top: "", bottom: "" });
    }
    const listeners = new AbortController();
    const { signal } = listeners;
    const passive = { signal, passive: true };
    // Not passive, because the browser must not scroll before inner boxes are checked.
    list.addEventListener("wheel", this.#handleWheel, { signal, passive: false });
    list.addEventListener("touchstart", this.#handleTouchStart, passive);
    list.addEventListener("touchmove", this.#handleTouchMove, passive);
    list.addEventListener("touchend", this.#handleTouchEnd, passive);
    list.addEventListener("touchcancel", this.#handleTouchEnd, passive);
    list.addEventListener("scrolllist", this.#handleRequest, { signal });
    track.addEventListener("mousedown", this.#handlePress, { signal });
    // Keeps receiving pointer events while the pointer is over other elements, such as frames.
    track.addEventListener("pointerdown", (event) => track.setPointerCapture(event.pointerId), {
      signal,
    });
    const sizes = new ResizeObserver(this.#handleResize);
    sizes.observe(list);
    sizes.observe(content);
    list.addEventListener("focusin", this.#handleFocus, { signal });
    this.#askToMeasure();
    if (this.options.showScrollbarAfterShow) this.#mark(false);
    return () => {
      listeners.abort();
      sizes.disconnect();
      this.#drag?.abort();
      cancelAnimationFrame(this.#frame);
      clearTimeout(this.#hideTimer);
      clearTimeout(this.#flingTimer);
    };
  }

  scrollTo(position: number, animate = true): void {
    this.#ask(position, animate);
  }

  scrollToBegin(animate = true): void {
    if (!this.info.isStickiedAtBegin) this.#ask(0, animate);
  }

  scrollToElement(
    element: Element | null | undefined,
    options: ScrollToElementOptions | boolean = {},
  ): boolean {
    if (!element || !this.elements) return false;
    const settings =
      typeof options === "boolean" ? { behavior: options ? "smooth" : "instant" } : options;
    const list = boundsOf(this.elements.list);
    const box = boundsOf(element);
    // Includes a running animation, because the final position counts.
    const ahead = this.#contentTop(list) - boundsOf(this.elements.content).top;
    const distance = distanceToShow(
      { top: box.top + ahead, bottom: box.bottom + ahead },
      list,
      settings,
    );
    if (distance === 0) return false;
    this.#moveDown(distance, settings.behavior === "smooth");
    return true;
  }

  /** Applies a requested movement immediately, before the next paint. */
  settle(): void {
    if (!this.#frame) return;
    cancelAnimationFrame(this.#frame);
    this.#update();
  }

  /** Returns whether the key scrolls the list. */
  pressKey(code: string): boolean {
    const target = positionAfterKey(code, this.info, this.options.scrollPageRatio);
    if (target === this.info.position) return false;
    this.#ask(target, true);
    return true;
  }

  #contentTop(list: DOMRect): number {
    const { position, stickyToBottom } = this.info;
    if (!this.elements || !stickyToBottom) return list.top - position;
    return list.bottom + position - boundsOf(this.elements.content).height;
  }

  /** Moves towards the end of the text, regardless of the sticky edge. */
  #moveDown(distance: number, animate: boolean): void {
    const { position, stickyToBottom } = this.info;
    this.#ask(position + (stickyToBottom ? -distance : distance), animate);
  }

  /** If there are several requests in a frame, only the last one is applied. */
  #ask(target: number | undefined, animate: boolean): void {
    this.#request = { target, animate };
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#update());
  }

  #update(): void {
    this.#frame = 0;
    // A hidden list keeps its position and the request until it is visible.
    if (!this.elements || !this.#request || isHidden(this.elements.list)) return;
    const { target, animate } = this.#request;
    this.#request = null;
    const previous = this.info;
    const measures = {
      stickyToBottom: previous.stickyToBottom,
      clientHeight: this.elements.list.clientHeight,
      scrollHeight: this.elements.content.clientHeight,
    };
    const largest = largestPosition(measures);
    const position = reachablePosition(target, previous.position, largest);
    // Gliding away from a position that no longer exists would show a gap beside the content.
    const isPushed = previous.position > largest || this.#isGapClosed;
    this.#isGapClosed = false;
    const isMoved = position !== previous.position;
    if (!isMoved && !this.#isResized()) {
      // The content may have been short for a moment.
      this.#place();
      return;
    }

    const info = describeScroll(measures, position);
    this.info = { ...info, ...thumbOf(info, this.options.minScrollbarHeight) };
    const now = performance.now();
    const isRapid = isPushed || (isMoved && now - this.#lastMove < RAPID_TIME);
    // Must be set before the callbacks below, which can start the transition by measuring.
    this.#mark(!animate || this.#wasHidden || isRapid);
    this.#wasHidden = false;
    if (isMoved) this.#lastMove = now;
    this.#place();
    if (isMoved) this.options.onScroll?.({ ...this.info }, previous);
    if (info.isStickiedAtEnd && !previous.isStickiedAtEnd) {
      this.options.onScrollToEnd?.({ ...this.info }, previous);
    }
  }

  #place(): void {
    if (!this.elements) return;
    const { content, track, thumb } = this.elements;
    const { stickyToBottom, position, scrollbarShowed, scrollbarHeight, scrollbarPosition } =
      this.info;
    const edge = stickyToBottom ? "bottom" : "top";
    content.style[edge] = `${-position}px`;
    track.style.display = scrollbarShowed ? "block" : "none";
    thumb.style.height = `${scrollbarHeight}px`;
    thumb.style[edge] = `${scrollbarPosition}px`;
  }

  /** Shows the scrollbar for a while. */
  #mark(isRapid: boolean): void {
    const classes = this.elements?.list.classList;
    if (!classes) return;
    classes.toggle("is-rapid", isRapid);
    classes.add("is-scrolling");
    clearTimeout(this.#hideTimer);
    this.#hideTimer = window.setTimeout(
      () => classes.remove("is-scrolling", "is-rapid"),
      this.options.scrollbarHideDelay,
    );
  }

  #isResized(): boolean {
    if (!this.elements) return false;
    const { list, content } = this.elements;
    const { clientHeight, scrollHeight } = this.info;
    return list.clientHeight !== clientHeight || content.clientHeight !== scrollHeight;
  }

  /**
   * Shows the end of content that has become too short for the position, before the next paint.
   * The position itself changes with the next frame, so that callers can correct it first.
   */
  #closeGap(): void {
    if (!this.elements) return;
    const { list, content } = this.elements;
    const { position, stickyToBottom } = this.info;
    const sizes = { clientHeight: list.clientHeight, scrollHeight: content.clientHeight };
    const largest = largestPosition(sizes);
    if (position <= largest) return;
    this.#isGapClosed = true;
    this.#mark(true);
    content.style[stickyToBottom ? "bottom" : "top"] = `${-largest}px`;
  }

  /** Measures with the next frame, and keeps the current or requested position. */
  #askToMeasure(): void {
    const { target, animate } = this.#request ?? { target: undefined, animate: true };
    this.#ask(target, animate);
  }

  readonly #handleResize = (): void => {
    if (!this.elements) return;
    if (isHidden(this.elements.list)) {
      this.#wasHidden = true;
      return;
    }
    if (!this.#request && !this.#isResized()) return;
    this.#askToMeasure();
    this.#closeGap();
  };

  /**
   * Scrolls to a focused element, which browsers only do for native scrolling. Clicked elements are
   * visible already.
   */
  readonly #handleFocus = ({ target }: FocusEvent): void => {
    if (!this.elements || !isKeyboardInUse() || !(target instanceof Element)) return;
    const { list, content } = this.elements;
    if (!content.contains(target) || target.clientHeight > list.clientHeight) return;
    this.scrollToElement(target, { behavior: "smooth", block: "nearest" });
  };

  readonly #handleWheel = (event: WheelEvent): void => {
    // The wheel zooms while Control is held.
    if (!event.ctrlKey) this.#roll(event, event.deltaY);
  };

  #roll({ target, timeStamp }: Event, distance: number): void {
    if (!this.elements || distance === 0) return;
    const isForBox = movesInnerBox(target, this.elements.content, distance);
    if (timeStamp - this.#lastWheel >= WHEEL_PAUSE) this.#isTurnOfBox = isForBox;
    this.#lastWheel = timeStamp;
    if (!isForBox && !this.#isTurnOfBox) this.#moveDown(this.options.wheelSpeed * distance, true);
  }

  readonly #handleRequest = (event: Event): void => {
    event.stopPropagation();
    if (!(event instanceof CustomEvent) || !Array.isArray(event.detail)) return;
    const [operation, element, options] = event.detail;
    if (operation !== "scrollToElement") return;
    this.scrollToElement(element, options);
    if (options?.behavior !== "smooth") this.settle();
  };

  readonly #handlePress = (event: MouseEvent): void => {
    if (!this.elements || event.button !== 0) return;
    event.stopPropagation();
    event.preventDefault(); // prevents text selection and a change of focus
    const { list, thumb } = this.elements;
    const { position, stickyToBottom, clientHeight, scrollbarHeight = 0 } = this.info;
    let start = position;
    if (event.target !== thumb) {
      const height = event.clientY / getPageZoom() - boundsOf(list).top;
      const fromBegin = stickyToBottom ? clientHeight - height : height;
      start = (fromBegin - Math.floor(scrollbarHeight / 2)) * contentPerThumb(this.info);
      this.#ask(start, this.options.animateOnClickScrollbar);
    }
    this.#followMouse(event.clientY, start);
  };

  #followMouse(startHeight: number, start: number): void {
    this.#drag?.abort();
    const drag = new AbortController();
    this.#drag = drag;
    const follow = (event: MouseEvent) => {
      const distance = (event.clientY - startHeight) / getPageZoom();
      if (distance === 0 || !this.info.scrollbarShowed) return;
      const direction = this.info.stickyToBottom ? -1 : 1;
      this.#ask(start + distance * direction * contentPerThumb(this.info), true);
    };
    document.addEventListener("mousemove", follow, { signal: drag.signal });
    document.addEventListener("mouseup", () => drag.abort(), { signal: drag.signal });
  }

  readonly #handleTouchStart = (event: TouchEvent): void => {
    const height = event.touches[0]?.clientY ?? 0;
    this.#touch = {
      startHeight: height,
      lastHeight: height,
      startTime: event.timeStamp,
      isOnThumb: event.target === this.elements?.thumb,
    };
  };

  readonly #handleTouchMove = (event: TouchEvent): void => {
    const height = event.touches[0]?.clientY;
    if (!this.#touch || height === undefined) return;
    const distance = this.#touch.lastHeight - height;
    this.#touch.lastHeight = height;
    this.#roll(event, this.#touch.isOnThumb ? -distance : distance);
  };

  readonly #handleTouchEnd = (event: TouchEvent): void => {
    if (!this.#touch) return;
    const { startHeight, lastHeight, startTime, isOnThumb } = this.#touch;
    this.#touch = null;
    const height = event.touches[0]?.clientY ?? lastHeight;
    const speed = (height - startHeight) / (event.timeStamp - startTime);
    if (!speed) return;
    const classes = this.elements?.list.classList;
    classes?.add("touch-accelerating");
    clearTimeout(this.#flingTimer);
    this.#flingTimer = window.setTimeout(() => classes?.remove("touch-accelerating"), FLING_TIME);
    this.#roll(event, FLING_REACH * (isOnThumb ? speed : -speed));
  };
}
