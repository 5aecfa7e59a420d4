import { expect, test } from "vitest";
import { type PlacedPopover, type PopoverPlace, placePopover } from "./placement";

const anchor = { left: 300, top: 400, width: 40, height: 20 };
const arrow = { width: 20, height: 10 };

const cases: readonly [string, Partial<PopoverPlace>, Partial<PlacedPopover>][] = [
  ["where most room is", { x: 100, y: 500 }, { placement: "right", left: 110 }],
  [
    "on top when all sides are equal",
    { x: 300, y: 300, window: { width: 600, height: 600 } },
    { placement: "top" },
  ],
  ["on top of an anchor", { placement: "top", anchor }, { left: 220, top: 290, arrowAt: 320 }],
  ["at its start", { placement: "top", anchor, align: "start" }, { left: 310, arrowAt: 320 }],
  ["at its end", { placement: "top", anchor, align: "end" }, { left: 130, arrowAt: 320 }],
  ["without an arrow", { placement: "top", anchor, arrow: { width: 0, height: 0 } }, { top: 300 }],
  ["on its left", { placement: "left", anchor }, { left: 90, top: 360, arrowAt: 410 }],
  ["below, even past the window's edge", { placement: "bottom", x: 300, y: 590 }, { top: 600 }],
  ["on top, never above the window", { placement: "top", x: 300, y: 50 }, { top: 0 }],
  [
    "in a corner, its arrow still on the box",
    { placement: "top", x: 2, y: 300 },
    { left: 0, arrowAt: 10 },
  ],
  ["nowhere for an unknown side", { placement: "inside" }, { left: 0, top: 0, arrowAt: null }],
];

test.each(cases)("a popover is placed %s", (_, place, expected) => {
  const placed = placePopover({
    x: 320,
    y: 410,
    size: { width: 200, height: 100 },
    arrow,
    window: { width: 1000, height: 600 },
    ...place,
  });
  expect(placed).toMatchObject(expected);
});
