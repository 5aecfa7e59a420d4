/** Geometry of the selected rectangle while the user draws, moves or resizes it, in CSS pixels. */

export interface Point {
  readonly left: number;
  readonly top: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Area extends Point, Size {}

export interface Selection extends Area {
  /** Distances to the right and bottom edges of the screen. */
  readonly right: number;
  readonly bottom: number;
}

type Edge = "left" | "right" | "top" | "bottom";
type Corner = "top-left" | "top-right" | "bottom-left" | "bottom-right";
/** The part of a selection under the pointer. */
export type Zone = "center" | Edge | Corner;
export type Action = "select" | "move" | Edge | Corner;

/** Space that the toolbar needs below the selection. */
const TOOLBAR_HEIGHT = 35;

export const isPointInRect = ({ left, top }: Point, area: Area): boolean =>
  area.width > 0 &&
  area.height > 0 &&
  left >= area.left &&
  left <= area.left + area.width &&
  top >= area.top &&
  top <= area.top + area.height;

/** Finds the part of the selection at a point. Edges can be grabbed from both sides. */
export function calculatePosition(point: Point, area: Area, band = 5): Zone | null {
  const hot = band * 2;
  const { left, top } = area;
  const right = left + area.width;
  const bottom = top + area.height;
  const across = { left: left + band, width: area.width - hot };
  const down = { top: top + band, height: area.height - hot };
  const near = (edge: number): number => edge - band;
  const zones: readonly (readonly [Zone, Area])[] = [
    ["center", { ...across, ...down }],
    ["left", { ...down, left: near(left), width: hot }],
    ["right", { ...down, left: near(right), width: hot }],
    ["top", { ...across, top: near(top), height: hot }],
    ["bottom", { ...across, top: near(bottom), height: hot }],
    ["top-left", { left: near(left), top: near(top), width: hot, height: hot }],
    ["top-right", { left: near(right), top: near(top), width: hot, height: hot }],
    ["bottom-left", { left: near(left), top: near(bottom), width: hot, height: hot }],
    ["bottom-right", { left: near(right), top: near(bottom), width: hot, height: hot }],
  ];
  return zones.find(([, zone]) => isPointInRect(point, zone))?.[0] ?? null;
}

const limit = (value: number, least: number, most: number): number =>
  Math.max(least, Math.min(most, value));

function changeArea(
  action: Action,
  start: Point,
  current: Point,
  before: Area,
  present: Size,
): Area {
  if (action === "select") {
    return {
      left: Math.min(start.left, current.left),
      top: Math.min(start.top, current.top),
      width: Math.abs(start.left - current.left),
      height: Math.abs(start.top - current.top),
    };
  }
  const dx = current.left - start.left;
  const dy = current.top - start.top;
  let { left, top, width, height } = before;
  if (action === "move") {
    return { left: left + dx, top: top + dy, width: present.width, height: present.height };
  }
  if (action.startsWith("top")) {
    top += dy;
    height -= dy;
  }
  if (action.startsWith("bottom")) height += dy;
  if (action.endsWith("left")) {
    left += dx;
    width -= dx;
  }
  if (action.endsWith("right")) width += dx;
  return { left, top, width, height };
}

/**
 * Applies a drag to the selection and clips it to the screen.
 * @param before the selection when the mouse button was pressed
 * @param present the current selection: a moved selection keeps the size to which it was clipped
 */
export function changeSelection(
  action: Action,
  start: Point,
  current: Point,
  before: Area,
  screen: Size,
  present: Size = before,
): Selection {
  // The pointer can leave the screen while dragging to another display.
  const inside = {
    left: limit(current.left, 0, screen.width),
    top: limit(current.top, 0, screen.height),
  };
  const area = changeArea(action, start, inside, before, present);
  const left = limit(area.left, 0, screen.width - 1);
  const top = limit(area.top, 0, screen.height - 1);
  const width = limit(area.width, 0, screen.width - left);
  const height = limit(area.height, 0, screen.height - top);
  return {
    left,
    top,
    width,
    height,
    right: screen.width - left - width,
    bottom: screen.height - top - height,
  };
}

export const isToolbarAtTop = ({ top, height }: Area, screen: Size): boolean =>
  top + height + TOOLBAR_HEIGHT > screen.height;

/** Converts the selection from CSS pixels to whole pixels of the picture. */
export function cutArea(selection: Area, screen: Size, picture: Size): Area {
  const across = (at: number): number => Math.round((at * picture.width) / screen.width);
  const down = (at: number): number => Math.round((at * picture.height) / screen.height);
  const left = across(selection.left);
  const top = down(selection.top);
  return {
    left,
    top,
    width: across(selection.left + selection.width) - left,
    height: down(selection.top + selection.height) - top,
  };
}
