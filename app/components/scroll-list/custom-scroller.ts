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

/** Moves that follow each other within this time are one movement and don't glide. */
const RAPID_TIME = 100;
/** Notches of the wheel that follow each other within this time are one turn. */
const WHEEL_PAUSE = 300;
const FLING_REACH = 300;
const FLING_TIME = 650;

export interface ScrollerOptions {
  readonly minScrollbarHeight: number;
  readonly scrollPageRatio: number;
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

/** Hidden, or not on the page: nothing can be measured. */
const isHidden = (element: HTMLElement): boolean => element.getClientRects().length === 0;

/**
 * Moves the content of a list that doesn't scroll natively. It works on the elements themselves, so
 * that scrolling draws no component again.
 */
export default class CustomScroller {
  info = INITIAL_SCROLL_INFO;
  options: ScrollerOptions;
  elements: ScrollerElements | null = null;

  #request: { readonly target: number | undefined; readonly animate: boolean } | null = null;
  #frame = 0;
  /** Since it was measured last: then nobody has seen where it stood. */
  #wasHidden = false;
  #lastMove = Number.NEGATIVE_INFINITY;
  #lastWheel = Number.NEGATIVE_INFINITY;
  /** The wheel began to turn over a box that scrolled: at its end the list stays where it is. */
  #isTurnOfBox = false;
  #hideTimer = 0;
  #flingTimer = 0;
  #touch: Touch | null = null;
  #drag: AbortController | null = null;

  constructor(options: ScrollerOptions) {
    this.options = options;
  }

  /** Answers how to stop. */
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
    // Not passive: the browser would scroll a box inside before anybody could see whether it can move.
    list.addEventListener("wheel", this.#handleWheel, { signal, passive: false });
    list.addEventListener("touchstart", this.#handleTouchStart, passive);
    list.addEventListener("touchmove", this.#handleTouchMove, passive);
    list.addEventListener("touchend", this.#handleTouchEnd, passive);
    list.addEventListener("touchcancel", this.#handleTouchEnd, passive);
    list.addEventListener("scrolllist", this.#handleRequest, { signal });
    track.addEventListener("mousedown", this.#handlePress, { signal });
    // The pointer stays with the scrollbar, also over frames, which would swallow its movements.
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
    // The content may still glide: what counts is where the element will be.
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

  /** Applies a movement now that was asked for, before anything is painted. */
  settle(): void {
    if (!this.#frame) return;
    cancelAnimationFrame(this.#frame);
    this.#update();
  }

  /** Answers whether the key moves the list. */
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

  /** Towards the end of the text, whatever the list is stuck to. */
  #moveDown(distance: number, animate: boolean): void {
    const { position, stickyToBottom } = this.info;
    this.#ask(position + (stickyToBottom ? -distance : distance), animate);
  }

  /** Of several requests within one frame the last one counts. */
  #ask(target: number | undefined, animate: boolean): void {
    this.#request = { target, animate };
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#update());
  }

  #update(): void {
    this.#frame = 0;
    // A hidden list keeps its place, and what was asked of it until it shows again.
    if (!this.elements || !this.#request || isHidden(this.elements.list)) return;
    const { target, animate } = this.#request;
    this.#request = null;
    const previous = this.info;
    const measures = {
      stickyToBottom: previous.stickyToBottom,
      clientHeight: this.elements.list.clientHeight,
      scrollHeight: this.elements.content.clientHeight,
    };
    const position = reachablePosition(target, previous.position, largestPosition(measures));
    const isMoved = position !== previous.position;
    if (!isMoved && !this.#isResized()) return;

    const info = describeScroll(measures, position);
    this.info = { ...info, ...thumbOf(info, this.options.minScrollbarHeight) };
    const now = performance.now();
    // Before anything moves: the callbacks below may measure, which starts the glide.
    this.#mark(!animate || this.#wasHidden || (isMoved && now - this.#lastMove < RAPID_TIME));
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

  /** The list moves: its scrollbar shows for a while. */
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

  /** Keeps the place, or goes where it was asked to go already. */
  #askToMeasure(): void {
    const { target, animate } = this.#request ?? { target: undefined, animate: true };
    this.#ask(target, animate);
  }

  readonly #handleResize = (): void => {
    if (!this.elements) return;
    if (isHidden(this.elements.list)) this.#wasHidden = true;
    else if (this.#request || this.#isResized()) this.#askToMeasure();
  };

  /** The browser can't do this where it doesn't scroll. What was clicked is in view already. */
  readonly #handleFocus = ({ target }: FocusEvent): void => {
    if (!this.elements || !isKeyboardInUse() || !(target instanceof Element)) return;
    const { list, content } = this.elements;
    if (!content.contains(target) || target.clientHeight > list.clientHeight) return;
    this.scrollToElement(target, { behavior: "smooth", block: "nearest" });
  };

  readonly #handleWheel = (event: WheelEvent): void => {
    // With this key the wheel zooms.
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
    if (operation === "scrollToElement") this.scrollToElement(element, options);
  };

  readonly #handlePress = (event: MouseEvent): void => {
    if (!this.elements || event.button !== 0) return;
    event.stopPropagation();
    event.preventDefault(); // selects no text, and the focus stays where people type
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
