import { useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { classes } from "@/utils/html-helper";
import ClassicScroller from "./classic-scroller";
import type { ScrollListBaseProps } from "./scroll-list-custom";

export interface ScrollListClassicProps extends ScrollListBaseProps {
  /** Whether the list takes the focus, so that keys scroll it. */
  useHotkey?: boolean;
  /** Only shows the scrollbar while the pointer is over the list. */
  hoverEffect?: boolean;
}

/** A list with native scrolling, for touch screens. */
export default function ScrollListClassic({
  className,
  stickyToBottom = false,
  children,
  customView,
  onScroll,
  onScrollToEnd,
  useHotkey = true,
  hoverEffect = true,
  ref,
  ...rest
}: ScrollListClassicProps) {
  const list = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [scroller] = useState(() => new ClassicScroller());

  useLayoutEffect(() => {
    scroller.listeners = { onScroll, onScrollToEnd };
  });
  useLayoutEffect(() => {
    if (list.current && box.current && content.current) {
      return scroller.start(list.current, box.current, content.current, stickyToBottom);
    }
  }, [scroller, stickyToBottom]);
  useImperativeHandle(
    ref,
    () => ({
      scrollTo: (position) => scroller.scrollTo(position),
      scrollToBegin: () => scroller.scrollTo(0),
      settle: () => scroller.settle(),
      get scrollInfo() {
        return scroller.info;
      },
    }),
    [scroller],
  );

  return (
    <div
      {...rest}
      ref={list}
      className={classes(
        "scroll-list-classic",
        className,
        stickyToBottom ? "is-stick-bottom" : "is-stick-top",
      )}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div
        ref={box}
        role="group"
        tabIndex={useHotkey ? 0 : undefined}
        className={classes("scroll-list-classic-container", { "scrollbar-hover": hoverEffect })}
      >
        <div ref={content} className="scroll-list-classic-content">
          {children}
        </div>
      </div>
      {typeof customView === "function" ? customView(scroller.info) : customView}
    </div>
  );
}
