import { expect, test } from "vitest";
import {
  limitPosition,
  percentOf,
  shownScale,
  turned,
  wheelStep,
  zoomedIn,
  zoomedOut,
} from "./geometry";

const LIMITS = { minScale: 0.1, maxScale: 10 };

test.each([
  [1, 100],
  [0.9, 100],
  [1.1, 100],
  [0.85, 85],
  [1.15, 115],
  [0.01, 10],
  [20, 1000],
])("a scale of %f is displayed as %i%%", (scale, percent) => {
  expect(percentOf(shownScale(scale, LIMITS))).toBe(percent);
});

test("buttons zoom in steps up to the limits, and reset to the original size", () => {
  expect(zoomedOut(zoomedIn(1, LIMITS), LIMITS)).toBe(1);
  expect(zoomedIn(9, LIMITS)).toBe(10);
  expect(zoomedOut(0.12, LIMITS)).toBe(0.1);
});

test("mouse wheel and touchpad", () => {
  const speed = { wheelSpeed: 1, touchpadSpeed: 1 };
  expect(wheelStep({ ctrlKey: false, deltaY: -100, wheelDelta: 120 }, 1, speed)).toBe(0.24);
  expect(wheelStep({ ctrlKey: true, deltaY: -10, wheelDelta: 12 }, 2, speed)).toBe(0.125);
});

const VIEWER = { width: 1000, height: 600 };
const PICTURE = { width: 800, height: 400 };

test.each([
  ["fits: centred", 1, { left: 5, top: 5 }, null],
  [
    "too wide only: centred from top to bottom",
    1.4,
    { left: 100, top: 0 },
    { left: 100, top: 100 },
  ],
  ["dragged too far right and down", 2, { left: 900, top: 900 }, { left: 400, top: 200 }],
  ["dragged too far left and up", 2, { left: -900, top: -900 }, { left: -200, top: 0 }],
])("a picture that %s", (_, scale, point, expected) => {
  const position = limitPosition(point, PICTURE, VIEWER, scale);
  expect(position && { left: Math.round(position.left), top: position.top }).toEqual(expected);
});

test("a rotated picture is fitted, and has its original size again after a half turn", () => {
  expect(turned(0, PICTURE, VIEWER)).toEqual({ position: null, rotate: -90, scale: 0.75 });
  expect(turned(-90, PICTURE, VIEWER).scale).toBe(1);
  expect(turned(0, { width: 300, height: 600 }, { width: 500, height: 600 }).scale).toBeCloseTo(
    5 / 6,
  );
});
