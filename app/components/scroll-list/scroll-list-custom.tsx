import {
  type HTMLAttributes,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { isComposing } from "@/components/keys";
import { classes } from "@/utils/html-helper";
import CustomScroller from "./custom-scroller";
import { scrollsItself } from "./inner-box";
import { isScrollKey, type ScrollInfo, type ScrollToElementOptions } from "./scroll-info";

export type ScrollListener = (info: ScrollInfo, previous: ScrollInfo) => void;

export interface ScrollListHandle {
  scrollTo(position: number, animate?: boolean): void;
  scrollToBegin(animate?: boolean): void;
  readonly scrollInfo: ScrollInfo;
  /**
   * Returns whether the list scrolls. Like the following methods, it is missing in natively
   * scrolling lists.
   */
  scrollToElement?(
    element: Element | null | undefined,
    options?: ScrollToElementOptions | boolean,
  ): boolean;
  readonly listElement?: HTMLElement | null;
  /**
   * Applies a movement immediately instead of with the next frame, to correct the position before
   * it is painted.
   */
  settle?(): void;
}

export interface ScrollListBaseProps extends Omit<HTMLAttributes<HTMLDivElement>, "onScroll"> {
  stickyToBottom?: boolean;
  /** Shown above the content without scrolling. A function receives the position on each render. */
  customView?: ReactNode | ((info: ScrollInfo) => ReactNode);
  onScroll?: ScrollListener | undefined;
  /** Called when the list reaches the edge opposite to its sticky one, for example to load more. */
  onScrollToEnd?: ScrollListener | undefined;
  ref?: Ref<ScrollListHandle> | undefined;
}

export interface ScrollListCustomProps extends ScrollListBaseProps {
  useHotkey?: boolean;
  animation?: boolean;
  minScrollbarHeight?: number;
  /** Part of the list's height that Page Up and Page Down scroll. */
  scrollPageRatio?: number;
  scrollbarHideDelay?: number;
  showScrollbarAfterShow?: boolean;
  animateOnClickScrollbar?: boolean;
  wheelSpeed?: number;
}

const TEXT_FIELDS = "input, textarea, select, [contenteditable]:not([contenteditable=false])";
const OWN_KEYS = new Set(["Space", "ArrowUp", "ArrowDown"]);

/** Whether a key applies to the list, rather than to a focused control inside it. */
function isForList({ target, currentTarget, code }: KeyboardEvent<HTMLElement>): boolean {
  // The focus may have moved to the element that the key is for.
  if (target === currentTarget) return document.activeElement === target;
  // React also reports events of menus and popovers, which are elsewhere in the document.
  if (!(target instanceof Element) || !currentTarget.contains(target)) return false;
  return !OWN_KEYS.has(code) && !scrollsItself(target) && !target.closest(TEXT_FIELDS);
}

/** A list with its own scrolling, animations and scrollbar. */
export default function ScrollListCustom({
  className,
  stickyToBottom = false,
  children,
  customView,
  onScroll,
  onScrollToEnd,
  useHotkey = true,
  animation = true,
  minScrollbarHeight = 28,
  scrollPageRatio,
  scrollbarHideDelay = 500,
  showScrollbarAfterShow = true,
  animateOnClickScrollbar = false,
  wheelSpeed = 1,
  onKeyDown,
  ref,
  ...rest
}: ScrollListCustomProps) {
  const list = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const track = useRef<HTMLDivElement>(null);
  const thumb = useRef<HTMLDivElement>(null);
  const options = {
    minScrollbarHeight,
    scrollPageRatio,
    scrollbarHideDelay,
    showScrollbarAfterShow,
    animateOnClickScrollbar,
    wheelSpeed,
    onScroll,
    onScrollToEnd,
  };
  const [scroller] = useState(() => new CustomScroller(options));

  useLayoutEffect(() => {
    scroller.options = options;
  });
  useLayoutEffect(() => {
    if (!list.current || !content.current || !track.current || !thumb.current) return;
    const elements = {
      list: list.current,
      content: content.current,
      track: track.current,
      thumb: thumb.current,
    };
    return scroller.start(elements, stickyToBottom);
  }, [scroller, stickyToBottom]);
  useImperativeHandle(
    ref,
    () => ({
      scrollTo: (position, animate) => scroller.scrollTo(position, animate),
      scrollToBegin: (animate) => scroller.scrollToBegin(animate),
      scrollToElement: (element, how) => scroller.scrollToElement(element, how),
      settle: () => scroller.settle(),
      get listElement() {
        return list.current;
      },
      get scrollInfo() {
        return scroller.info;
      },
    }),
    [scroller],
  );

  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    const { code, ctrlKey, altKey, metaKey } = event;
    if (!useHotkey || !isScrollKey(code) || ctrlKey || altKey || metaKey) return;
    if (event.defaultPrevented || isComposing(event) || !isForList(event)) return;
    if (scroller.pressKey(code)) event.preventDefault();
  };

  const edge = stickyToBottom ? "is-stick-bottom" : "is-stick-top";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div
      role="group"
      tabIndex={useHotkey ? 0 : undefined}
      {...rest}
      ref={list}
      className={classes("scroll-list", className, edge, { "has-animation": animation })}
      onKeyDown={handleKeyDown}
    >
      <div ref={content} className="scroll-list-container">
        {children}
      </div>
      <div ref={track} className="scroll-list-scrollbar" aria-hidden="true">
        <div ref={thumb} className={classes("scroll-list-scrollbar-bar", edge)} />
      </div>
      {typeof customView === "function" ? customView(scroller.info) : customView}
    </div>
  );
}
