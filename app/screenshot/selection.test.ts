/*
 * Checks the geometry of the selection and the choice of a display's picture with plain numbers,
 * without a page. Most geometry cases start from one rectangle on a screen of 1000 by 600 and
 * compare the result of a single drag, press or conversion. The picture cases join `chooseSource`
 * with its fallback in the same way as the overlay does, so they also cover the order in which the
 * two are tried.
 */
import { expect, test } from "vitest";
import type { ScreenDisplay, ScreenPicture } from "@/constants/channel-data";
import { chooseSource, pickSourceForCurrentScreen } from "./screen-picture";
import {
  type Action,
  type Area,
  calculatePosition,
  changeSelection,
  cutArea,
  isToolbarAtTop,
} from "./selection";

const screen = { width: 1000, height: 600 };
const area = (left: number, top: number, width: number, height: number): Area => ({
  left,
  top,
  width,
  height,
});
/**
 * Reaches from 100 to 300 across and from 100 to 200 down.
 */
const before = area(100, 100, 200, 100);

// The pointer is limited to the screen first, then the area. Moving from 150 to 999 shifts the
// left edge by 849 to 949, which leaves a width of 51. Dragging the top down by 300 would give a
// height of -200, which becomes 0.
test.each<[string, Action, [number, number], [number, number], Area]>([
  ["drawn up and to the left", "select", [300, 200], [100, 150], area(100, 150, 200, 50)],
  ["drawn over the edge", "select", [900, 500], [1200, 900], area(900, 500, 100, 100)],
  ["a press without a movement", "select", [50, 60], [50, 60], area(50, 60, 0, 0)],
  ["moved", "move", [150, 150], [160, 130], area(110, 80, 200, 100)],
  ["moved over the right edge", "move", [150, 150], [999, 150], area(949, 100, 51, 100)],
  ["moved over the left edge", "move", [150, 150], [0, 150], area(0, 100, 200, 100)],
  ["its top dragged below its bottom", "top", [200, 100], [200, 400], area(100, 400, 200, 0)],
  ["a corner dragged out", "bottom-right", [300, 200], [350, 220], area(100, 100, 250, 120)],
  ["a corner dragged off the screen", "top-left", [100, 100], [-50, -50], area(0, 0, 300, 200)],
])("the selection after %s", (_, action, [x, y], [toX, toY], expected) => {
  const [start, current] = [
    { left: x, top: y },
    { left: toX, top: toY },
  ];
  const { right, bottom, ...changed } = changeSelection(action, start, current, before, screen);
  expect(changed).toEqual(expected);
  // Both distances must always complete the screen's size, as the overlay clips its picture with
  // them.
  expect(right + changed.left + changed.width).toBe(screen.width);
  expect(bottom + changed.top + changed.height).toBe(screen.height);
});

test("parts of a selection that were moved out of the screen aren't restored", () => {
  const start = { left: 150, top: 150 };
  // The move by 800 puts the left edge at 900, so only 100 of the width of 200 fits. Back at the
  // start, that clipped width is kept.
  const present = changeSelection("move", start, { left: 950, top: 150 }, before, screen);
  expect(changeSelection("move", start, start, before, screen, present)).toMatchObject({
    left: 100,
    width: 100,
  });
});

// Edges reach 5 pixels to both sides, so the left one covers 95 to 105. The point 105, 105 also
// touches the corner's zone, but the center is tried first.
test.each([
  [105, 105, "center"],
  [96, 150, "left"],
  [304, 150, "right"],
  [200, 96, "top"],
  [200, 204, "bottom"],
  [96, 96, "top-left"],
  [304, 204, "bottom-right"],
  [50, 50, null],
])("pressing at %i, %i selects: %s", (left, top, zone) => {
  expect(calculatePosition({ left, top }, before)).toBe(zone);
});

test("the toolbar is placed above the selection if there is no space below", () => {
  // 465 + 100 + 35 is exactly 600 and still fits; one pixel more doesn't.
  expect(isToolbarAtTop(area(0, 465, 10, 100), screen)).toBe(false);
  expect(isToolbarAtTop(area(0, 466, 10, 100), screen)).toBe(true);
});

// For the rounded case, the edges at 100 and 300 become 125.1 and 375.3, so 125 and 375. The width
// is the difference of the rounded edges, 250.
test.each([
  ["1", { width: 1000, height: 600 }, area(100, 100, 200, 100)],
  ["1.5", { width: 1500, height: 900 }, area(150, 150, 300, 150)],
  ["1.25, rounded", { width: 1251, height: 751 }, area(125, 125, 250, 125)],
  ["2 beside another display", { width: 2000, height: 1200 }, area(200, 200, 400, 200)],
])("the selected region at a scale of %s", (_, picture, expected) => {
  expect(cutArea(before, screen, picture)).toEqual(expected);
});

/**
 * One byte is enough, because only a picture without any bytes is rejected.
 */
const picture = (displayId: string, width: number, height: number): ScreenPicture => ({
  displayId,
  width,
  height,
  png: new Uint8Array(1),
});
const displays: ScreenDisplay[] = [
  { id: "7", width: 800, height: 600, scaleFactor: 1 },
  { id: "8", width: 1000, height: 600, scaleFactor: 1.5 },
];

// Display "9" isn't in the list, so it has no place and the search falls back to the size: 1000 by
// 600 at a scale of 1.5 matches 1500 by 900.
test.each([
  ["the only one", "8", [picture("", 9, 9)], 0],
  ["by its display", "8", [picture("8", 1500, 900), picture("7", 800, 600)], 0],
  ["by its place", "8", [picture("", 800, 600), picture("", 1500, 900)], 1],
  ["by its size", "9", [picture("", 800, 600), picture("", 1500, 900)], 1],
])("the picture of a display: %s", (_, id, sources, place) => {
  const own = displays[1] as ScreenDisplay;
  const pick = () => pickSourceForCurrentScreen(sources, displays, id, own);
  expect(chooseSource(sources, id, pick)).toBe(sources[place]);
});
