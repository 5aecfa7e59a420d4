/** Shows popovers next to an element, with an arrow. */
import type { CSSProperties, ReactNode } from "react";
import {
  type DisplayLayerProps,
  displayHide,
  displayRemove,
  displayShow,
  type LayerCallback,
  type LayerContent,
} from "@/components/display";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { boundsOf, getPageZoom } from "@/utils/page-zoom";
import { type PlacedPopover, type PopoverAlign, type PopoverSide, placePopover } from "./placement";

/** Also accepts a mouse event. */
export interface PopoverPosition {
  readonly x?: number;
  readonly y?: number;
  readonly pageX?: number;
  readonly pageY?: number;
  /** Default: the focused element. Null uses only the coordinates. */
  readonly target?: EventTarget | null;
  readonly placement?: PopoverSide | "auto" | (string & {});
  readonly align?: PopoverAlign;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

export interface PopoverOptions extends DisplayLayerProps {
  width?: number;
  height?: number;
  /** Grows with its content, away from the anchor. */
  growing?: boolean;
  arrow?: boolean;
  arrowSize?: number | Size;
  /** Added to the calculated position. */
  offset?: { readonly left?: number; readonly top?: number };
}

const FACING: Readonly<Record<string, PopoverSide>> = {
  top: "bottom",
  bottom: "top",
  right: "left",
  left: "right",
};

function sizeOfArrow(hasArrow: boolean, size: number | Size): Size {
  if (!hasArrow) return { width: 0, height: 0 };
  return typeof size === "number" ? { width: size, height: size / 2 } : size;
}

/** Returns null if only the body has the focus. */
const focusedElement = (): Element | null =>
  document.activeElement === document.body ? null : document.activeElement;

function renderArrow({ placement, left, top, arrowAt }: PlacedPopover): ReactNode {
  const isVertical = placement === "top" || placement === "bottom";
  const style: CSSProperties = {};
  if (arrowAt !== null) style[isVertical ? "left" : "top"] = arrowAt - (isVertical ? left : top);
  return <div className={`display-arrow arrow-${FACING[placement] ?? ""}`} style={style} />;
}

export function showPopover(
  position: PopoverPosition,
  content: LayerContent,
  options: PopoverOptions = {},
  callback?: LayerCallback | null,
): ReturnType<typeof displayShow> {
  if (!position) throw new Error("Position is not defined to show the popover.");
  options.id ||= fuid();
  const {
    width,
    height,
    growing = false,
    arrow = true,
    arrowSize = { width: 20, height: 10 },
    offset,
    className,
    style,
    ...layer
  } = options;
  const target = position.target === undefined ? focusedElement() : position.target;
  const size = { width: width || 200, height: height || 100 };
  const zoom = getPageZoom();
  const room = { width: window.innerWidth / zoom, height: window.innerHeight / zoom };
  const placed = placePopover({
    x: (position.x ?? position.pageX ?? 0) / zoom,
    y: (position.y ?? position.pageY ?? 0) / zoom,
    anchor: target instanceof Element ? boundsOf(target) : null,
    placement: position.placement,
    align: position.align,
    size,
    arrow: sizeOfArrow(arrow, arrowSize),
    window: room,
  });
  const left = placed.left + (offset?.left ?? 0);
  const top = placed.top + (offset?.top ?? 0);
  const bottom = room.height - top - size.height;
  const growingBox = {
    ...{ width: size.width, minHeight: size.height, left },
    ...(placed.placement === "top" ? { bottom } : { top }),
  };
  return displayShow(
    {
      role: "group",
      backdropClassName: "clean",
      animation: `scale-from-${FACING[placed.placement] ?? "top"}`,
      ...layer,
      className: classes("popover layer -rounded", className, `placement-${placed.placement}`),
      style: { ...(growing ? growingBox : { ...size, left, top }), ...style },
      content,
      footer: arrow && renderArrow(placed),
      plugName: "popover",
    },
    callback,
  );
}

const Popover = { show: showPopover, hide: displayHide, remove: displayRemove };
export default Popover;
