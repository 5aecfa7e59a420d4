import { memo } from "react";
import ScrollListClassic from "./scroll-list-classic";
import ScrollListCustom, { type ScrollListCustomProps } from "./scroll-list-custom";

export type { ScrollInfo, ScrollToElementOptions } from "./scroll-info";
export type { ScrollListener, ScrollListHandle } from "./scroll-list-custom";
export { ScrollListClassic, ScrollListCustom };

export type ScrollListProps = ScrollListCustomProps;

/**
 * Scrolls natively on devices with a touch screen. Elsewhere, it has its own scrollbar and
 * animations.
 */
function ScrollList(props: ScrollListProps) {
  if (!("ontouchstart" in window)) return <ScrollListCustom {...props} />;
  const {
    animation: _animation,
    minScrollbarHeight: _minScrollbarHeight,
    scrollbarHideDelay: _scrollbarHideDelay,
    scrollPageRatio: _scrollPageRatio,
    showScrollbarAfterShow: _showScrollbarAfterShow,
    wheelSpeed: _wheelSpeed,
    animateOnClickScrollbar: _animateOnClickScrollbar,
    ...rest
  } = props;
  return <ScrollListClassic {...rest} />;
}

export default memo(ScrollList);
