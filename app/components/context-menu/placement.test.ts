import { expect, test } from "vitest";
import { type MenuPlace, placeMenu } from "./placement";

const size = { width: 200, height: 100 };
const window = { width: 1000, height: 600 };
const trigger = { left: 300, top: 200, width: 80, height: 20 };

const cases: readonly [string, Partial<MenuPlace>, { left: number; top: number }][] = [
  ["at the point", {}, { left: 300, top: 300 }],
  ["top", { direction: "top" }, { left: 200, top: 200 }],
  ["top-left", { direction: "top-left" }, { left: 100, top: 200 }],
  ["top-right", { direction: "top-right" }, { left: 300, top: 200 }],
  ["left: half the width", { direction: "left" }, { left: 200, top: 250 }],
  ["right", { direction: "right" }, { left: 300, top: 250 }],
  ["bottom", { direction: "bottom" }, { left: 200, top: 300 }],
  ["bottom-left", { direction: "bottom-left" }, { left: 100, top: 300 }],
  ["below-left", { direction: "below-left", trigger }, { left: 300, top: 220 }],
  ["below-right", { direction: "below-right", trigger }, { left: 180, top: 220 }],
  ["above-left", { direction: "above-left", trigger }, { left: 300, top: 100 }],
  ["above-right", { direction: "above-right", trigger }, { left: 180, top: 100 }],
  ["a trigger direction without a trigger", { direction: "below-left" }, { left: 300, top: 300 }],
  ["moved in from the right and below", { x: 950, y: 580 }, { left: 800, top: 500 }],
  [
    "moved in from the left and above",
    { x: 50, y: 10, direction: "top-left" },
    { left: 0, top: 0 },
  ],
  [
    "above its element where there is no room below",
    { direction: "below-left", trigger: { ...trigger, top: 500 }, offset: { x: -45, y: 5 } },
    { left: 255, top: 395 },
  ],
  [
    "below its element where there is no room above",
    { direction: "above-right", trigger: { ...trigger, top: 90 } },
    { left: 180, top: 110 },
  ],
  [
    "beside its element where it is too high for both",
    { direction: "below-left", trigger, size: { width: 200, height: 500 } },
    { left: 380, top: 0 },
  ],
  [
    "at the other side in the last corner",
    {
      direction: "below-right",
      trigger: { ...trigger, left: 900 },
      size: { width: 200, height: 500 },
    },
    { left: 700, top: 0 },
  ],
  ["with an offset", { offset: { x: 5.5, y: -8 } }, { left: 305, top: 292 }],
];

test.each(cases)("a menu is placed %s", (_, place, expected) =>
  expect(placeMenu({ x: 300, y: 300, size, window, ...place })).toEqual(expected),
);
