/** Calculates the position of a popover next to its anchor, and of its arrow. */
import type { Bounds } from "@/components/context-menu/placement";

export type PopoverSide = "top" | "right" | "bottom" | "left";
export type PopoverAlign = "start" | "center" | "end";

interface Size {
  readonly width: number;
  readonly height: number;
}

export interface PopoverPlace {
  readonly x: number;
  readonly y: number;
  readonly anchor?: Bounds | null | undefined;
  readonly placement?: PopoverSide | "auto" | (string & {}) | undefined;
  readonly align?: PopoverAlign | undefined;
  readonly size: Size;
  readonly arrow: Size;
  readonly window: Size;
}

export interface PlacedPopover {
  readonly placement: string;
  readonly left: number;
  readonly top: number;
  /** Centre of the arrow in window coordinates. */
  readonly arrowAt: number | null;
}

/** Returns the side with the most space. */
function findRoomiestSide({ x, y, window }: PopoverPlace): PopoverSide {
  const rooms: readonly (readonly [PopoverSide, number])[] = [
    ["top", y],
    ["right", window.width - x],
    ["bottom", window.height - y],
    ["left", x],
  ];
  const [best] = rooms.reduce((most, room) => (room[1] > most[1] ? room : most), ["top", 0]);
  return best;
}

function sideMiddle(side: string, { left, top, width, height }: Bounds): readonly [number, number] {
  const middle = [left + Math.floor(width / 2), top + Math.floor(height / 2)] as const;
  if (side === "top") return [middle[0], top];
  if (side === "bottom") return [middle[0], top + height];
  if (side === "right") return [left + width, middle[1]];
  return [left, middle[1]];
}

const limit = (low: number, high: number, value: number): number =>
  Math.max(low, Math.min(high, value));

/** Aligns the popover with its anchor. The arrow must stay within the popover's edges. */
function alignAlong(
  point: number,
  length: number,
  room: number,
  align: PopoverAlign,
  halfArrow: number,
): number {
  const starts = {
    start: point - halfArrow,
    end: point - length + halfArrow,
    center: point - length / 2,
  };
  return Math.max(0, Math.min(room - length, starts[align]));
}

export function placePopover(place: PopoverPlace): PlacedPopover {
  const { anchor, size, arrow, window, align = "center" } = place;
  const { width, height } = size;
  const placement =
    !place.placement || place.placement === "auto" ? findRoomiestSide(place) : place.placement;
  const [x, y] = anchor ? sideMiddle(placement, anchor) : [place.x, place.y];
  const halfArrow = arrow.width / 2;

  if (placement === "top" || placement === "bottom") {
    const left = Math.floor(alignAlong(x, width, window.width, align, halfArrow));
    const top =
      placement === "top"
        ? Math.max(0, Math.min(window.height - height, y - height - arrow.height))
        : Math.max(0, y + arrow.height);
    return { placement, left, top, arrowAt: limit(left + halfArrow, left + width - halfArrow, x) };
  }
  if (placement === "right" || placement === "left") {
    const start = placement === "right" ? x + arrow.height : x - width - arrow.height;
    const left = Math.floor(Math.max(0, Math.min(window.width - width, start)));
    const top = alignAlong(y, height, window.height, align, halfArrow);
    const halfHeight = arrow.height / 2;
    return { placement, left, top, arrowAt: limit(top + halfHeight, top + height - halfHeight, y) };
  }
  return { placement, left: 0, top: 0, arrowAt: null };
}
