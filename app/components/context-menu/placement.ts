/**
 * Calculates the position of a context menu: at a point or beside an element, within the window.
 */

export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export type MenuDirection =
  | "top"
  | "top-left"
  | "top-right"
  | "left"
  | "right"
  | "bottom"
  | "bottom-left"
  | "below-left"
  | "below-right"
  | "above-left"
  | "above-right";

export interface MenuPlace {
  /** The point in unzoomed pixels. */
  readonly x: number;
  readonly y: number;
  readonly size: { readonly width: number; readonly height: number };
  readonly direction?: MenuDirection | (string & {}) | undefined;
  /** Bounds of the element that opened the menu, also in unzoomed pixels. */
  readonly trigger?: Bounds | null | undefined;
  readonly offset?: { readonly x: number; readonly y: number };
  readonly window: { readonly width: number; readonly height: number };
}

type Point = readonly [left: number, top: number];

function findCorner({ x, y, size, direction, trigger }: MenuPlace): Point {
  const { width, height } = size;
  switch (direction) {
    case "top":
      return [x - width / 2, y - height];
    case "top-left":
      return [x - width, y - height];
    case "top-right":
      return [x, y - height];
    case "left":
      return [x - width / 2, y - height / 2];
    case "right":
      return [x, y - height / 2];
    case "bottom":
      return [x - width / 2, y];
    case "bottom-left":
      return [x - width, y];
  }
  if (!trigger) return [x, y];
  const right = trigger.left + trigger.width - width;
  switch (direction) {
    case "below-left":
      return [trigger.left, trigger.top + trigger.height];
    case "below-right":
      return [right, trigger.top + trigger.height];
    case "above-left":
      return [trigger.left, trigger.top - height];
    case "above-right":
      return [right, trigger.top - height];
    default:
      return [x, y];
  }
}

const keepInside = (start: number, length: number, room: number): number =>
  Math.floor(Math.max(0, Math.min(room - length, start)));

/** Alternatives for directions without enough space. */
const OPPOSITE: Readonly<Record<string, MenuDirection>> = {
  "below-left": "above-left",
  "below-right": "above-right",
  "above-left": "below-left",
  "above-right": "below-right",
};

/** Returns the possible positions, the preferred one first. */
function listCorners(place: MenuPlace): readonly Point[] {
  const { size, direction = "", trigger, offset = { x: 0, y: 0 } } = place;
  const [left, top] = findCorner(place);
  const wanted: Point = [left + offset.x, top + offset.y];
  const opposite = OPPOSITE[direction];
  if (!trigger || !opposite) return [wanted];
  const [otherLeft, otherTop] = findCorner({ ...place, direction: opposite });
  const level = trigger.top + trigger.height - size.height;
  return [
    wanted,
    [otherLeft + offset.x, otherTop - offset.y],
    [trigger.left + trigger.width, level],
    [trigger.left - size.width, level],
  ];
}

/** Positions are rounded to whole pixels, but sizes aren't. */
const ROUNDING = 1;

const covers = (start: number, length: number, from: number, extent: number): boolean =>
  start + ROUNDING < from + extent && start + length > from + ROUNDING;

/**
 * Returns the menu's position. The menu must not cover its trigger, or another click there, to close
 * it, would choose an item.
 */
export function placeMenu(place: MenuPlace): { left: number; top: number } {
  const { size, trigger, window } = place;
  const corners = listCorners(place).map(([left, top]) => ({
    left: keepInside(left, size.width, window.width),
    top: keepInside(top, size.height, window.height),
  }));
  const isClear = ({ left, top }: { left: number; top: number }): boolean =>
    !trigger ||
    !covers(left, size.width, trigger.left, trigger.width) ||
    !covers(top, size.height, trigger.top, trigger.height);
  const [wanted = { left: 0, top: 0 }] = corners;
  return corners.find(isClear) ?? wanted;
}
