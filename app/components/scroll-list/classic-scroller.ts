import {
  describeScroll,
  INITIAL_SCROLL_INFO,
  largestPosition,
  type ScrollInfo,
} from "./scroll-info";
import type { ScrollListener } from "./scroll-list-custom";

/** After a change of size the place is held for a while: more of what changed may still arrive. */
const HOLD_TIME = 500;
const SCROLLING_TIME = 500;

const isHidden = (element: HTMLElement): boolean => element.getClientRects().length === 0;

/** Watches a natively scrolling box, and keeps its place when it is stuck to its bottom. */
export default class ClassicScroller {
  info: ScrollInfo = INITIAL_SCROLL_INFO;
  listeners: { onScroll?: ScrollListener | undefined; onScrollToEnd?: ScrollListener | undefined } =
    {};

  #list: HTMLElement | null = null;
  #box: HTMLElement | null = null;
  /** Asked for, but not yet reported by the browser. */
  #target: number | null = null;
  #hold: { position: number; readonly until: number } | null = null;
  #frame = 0;
  #scrollingTimer = 0;

  /** Answers how to stop. */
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
    box.addEventListener("scroll", () => this.#update(), passive);
    const sizes = new ResizeObserver(() => this.#keepPlace());
    if (stickyToBottom) {
      sizes.observe(box);
      sizes.observe(content);
      // Who scrolls by hand is not held back.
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

  #apply(position: number): void {
    if (!this.#box) return;
    const { scrollHeight, clientHeight } = this.#box;
    this.#box.scrollTop = this.info.stickyToBottom
      ? scrollHeight - clientHeight - position
      : position;
  }

  #update(): void {
    // A hidden box has no size, but its place when it shows again.
    if (!this.#box || isHidden(this.#box)) return;
    this.#target = null;
    const previous = this.info;
    const { clientHeight, scrollHeight, scrollTop } = this.#box;
    const measures = { stickyToBottom: previous.stickyToBottom, clientHeight, scrollHeight };
    const largest = largestPosition(measures);
    // On a zoomed page the last pixel is never reached whole.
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

  /** Views show what belongs to scrolling, such as the date, by this class. */
  #mark(): void {
    const classes = this.#list?.classList;
    classes?.add("is-scrolling");
    clearTimeout(this.#scrollingTimer);
    this.#scrollingTimer = window.setTimeout(() => classes?.remove("is-scrolling"), SCROLLING_TIME);
  }

  /** Runs before the new sizes are painted. */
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
