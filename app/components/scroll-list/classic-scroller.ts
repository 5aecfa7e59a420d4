import {
  describeScroll,
  INITIAL_SCROLL_INFO,
  largestPosition,
  type ScrollInfo,
} from "./scroll-info";
import type { ScrollListener } from "./scroll-list-custom";

/** Keeps the position for this time after a size change, because further changes often follow. */
const HOLD_TIME = 500;
const SCROLLING_TIME = 500;

const isHidden = (element: HTMLElement): boolean => element.getClientRects().length === 0;

/**
 * Observes a natively scrolling element, and keeps its position relative to the bottom if it is
 * sticky.
 */
export default class ClassicScroller {
  info: ScrollInfo = INITIAL_SCROLL_INFO;
  listeners: { onScroll?: ScrollListener | undefined; onScrollToEnd?: ScrollListener | undefined } =
    {};

  #list: HTMLElement | null = null;
  #box: HTMLElement | null = null;
  /** Requested position that the browser hasn't reported yet. */
  #target: number | null = null;
  #hold: { position: number; readonly until: number } | null = null;
  #frame = 0;
  #scrollingTimer = 0;

  /** Returns a function that stops observing. */
  start(
    list: HTMLElement,
    box: HTMLElement,
    content: HTMLElement,
    stickyToBottom: boolean,
  ): () => void {
    this.#list = list;
    this.#box = box;
    this.info = { ...INITIAL_SCROLL_INFO, stickyToBottom };
    this.#hold = null;
    const listeners = new AbortController();
    const passive = { signal: listeners.signal, passive: true };
    box.addEventListener("scroll", () => this.#handleScroll(), passive);
    box.addEventListener("scrolllist", () => this.#takePlace(), passive);
    const sizes = new ResizeObserver(() => this.#keepPlace());
    if (stickyToBottom) {
      sizes.observe(box);
      sizes.observe(content);
      // Manual scrolling ends this.
      for (const input of ["wheel", "touchmove", "mousedown", "keydown"]) {
        box.addEventListener(input, () => this.#release(), passive);
      }
      this.scrollTo(0);
    }
    this.#update();
    return () => {
      listeners.abort();
      sizes.disconnect();
      this.#release();
      clearTimeout(this.#scrollingTimer);
    };
  }

  scrollTo(position: number): void {
    this.#target = position;
    if (this.#hold) this.#hold.position = position;
    this.#apply(position);
  }

  /** Takes over a requested position before the browser reports it. */
  settle(): void {
    this.#update();
    if (this.#hold) this.#hold.position = this.info.position;
  }

  #apply(position: number): void {
    if (!this.#box) return;
    const { scrollHeight, clientHeight } = this.#box;
    this.#box.scrollTop = this.info.stickyToBottom
      ? scrollHeight - clientHeight - position
      : position;
  }

  /** Keeps the position to which the page has scrolled the list. */
  #takePlace(): void {
    this.#release();
    this.#update();
  }

  #handleScroll(): void {
    // Browsers report a new size only after this event, which must not change the held position.
    if (this.#hold) this.#keepPlace();
    this.#update();
  }

  #update(): void {
    // Hidden elements have no size, but keep their position.
    if (!this.#box || isHidden(this.#box)) return;
    this.#target = null;
    const previous = this.info;
    const { clientHeight, scrollHeight, scrollTop } = this.#box;
    const measures = { stickyToBottom: previous.stickyToBottom, clientHeight, scrollHeight };
    const largest = largestPosition(measures);
    // On a zoomed page, the maximum position can be a fraction short of the end.
    const fromTop = largest - scrollTop < 1 ? largest : scrollTop;
    const position = previous.stickyToBottom ? largest - fromTop : fromTop;
    this.info = { ...describeScroll(measures, position), scrollTop };
    if (position !== previous.position) {
      this.#mark();
      this.listeners.onScroll?.({ ...this.info }, previous);
    }
    if (this.info.isStickiedAtEnd && !previous.isStickiedAtEnd) {
      this.listeners.onScrollToEnd?.({ ...this.info }, previous);
    }
  }

  /** Adds a CSS class while the list is scrolling, for example to show the date. */
  #mark(): void {
    const classes = this.#list?.classList;
    classes?.add("is-scrolling");
    clearTimeout(this.#scrollingTimer);
    this.#scrollingTimer = window.setTimeout(() => classes?.remove("is-scrolling"), SCROLLING_TIME);
  }

  /** Runs before the browser paints the new sizes. */
  #keepPlace(): void {
    if (!this.#box || isHidden(this.#box)) return;
    const { clientHeight, scrollHeight } = this.#box;
    if (clientHeight === this.info.clientHeight && scrollHeight === this.info.scrollHeight) return;
    const position = this.#target ?? this.#hold?.position ?? this.info.position;
    this.#release();
    this.#hold = { position, until: performance.now() + HOLD_TIME };
    this.#holdPlace();
    this.#update();
  }

  readonly #holdPlace = (): void => {
    if (!this.#hold) return;
    this.#apply(this.#hold.position);
    if (performance.now() < this.#hold.until) this.#frame = requestAnimationFrame(this.#holdPlace);
    else this.#hold = null;
  };

  #release(): void {
    cancelAnimationFrame(this.#frame);
    this.#hold = null;
  }
}
