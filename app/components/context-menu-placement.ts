/** Where a menu stands: at a point or beside the element that opened it, always inside the window. */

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
  /** The point, already divided by the zoom factor. */
  readonly x: number;
  readonly y: number;
  readonly size: { readonly width: number; readonly height: number };
  readonly direction?: MenuDirection | (string & {}) | undefined;
  /** Of the element that opened the menu, in the page's own pixels as well. */
  readonly trigger?: Bounds | null | undefined;
  readonly offset?: { readonly x: number; readonly y: number };
  readonly window: { readonly width: number; readonly height: number };
}

type Point = readonly [left: number, top: number];

/**
 * Returns the corner before the offset and the window's limits are applied. "top" centres the menu
 * above the point: x 300 and y 200 with a size of 100 × 80 give left 250 and top 120.
 */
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
  // The remaining directions refer to the trigger. Without one, the menu's top left corner is put
  // at the point, as for an unknown direction.
  if (!trigger) return [x, y];
  // Aligns the right edges: a trigger at 200 with width 50 and a menu of 120 give 130.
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

/**
 * With a room of 1000, a menu of 100 starting at 950 moves to 900. The limit 0 is applied last, so
 * a menu longer than the window keeps its beginning visible.
 */
const keepInside = (start: number, length: number, room: number): number =>
  Math.floor(Math.max(0, Math.min(room - length, start)));

/**
 * The offset is added before limiting, so it can't push the menu out of the window.
 */
export function placeMenu(place: MenuPlace): { left: number; top: number } {
  const [left, top] = findCorner(place);
  const { size, offset = { x: 0, y: 0 }, window } = place;
  return {
    left: keepInside(left + offset.x, size.width, window.width),
    top: keepInside(top + offset.y, size.height, window.height),
  };
}
