import { expect, test } from "vitest";
import { describeScroll, distanceToShow, positionAfterKey, reachablePosition } from "./scroll-info";

test.each([
  ["beyond the end", 1e9, 700],
  ["before the beginning", -5, 0],
  ["a fraction", 12.7, 12],
  ["no number", Number.NaN, 300],
  ["nothing", undefined, 300],
])("reachable positions: %s", (_, target, position) => {
  expect(reachablePosition(target, 300, 700)).toBe(position);
  expect(reachablePosition(target, 300, 0)).toBe(0);
});

const at = (position: number, stickyToBottom: boolean) =>
  describeScroll({ stickyToBottom, clientHeight: 100, scrollHeight: 1000 }, position);

test.each([
  ["PageUp", 320, 480],
  ["PageDown", 480, 320],
  ["Space", 480, 320],
  ["ArrowUp", 360, 440],
  ["ArrowDown", 440, 360],
  ["Home", 0, 900],
  ["End", 900, 0],
  ["KeyA", 400, 400],
])("%s scrolls from 400 to %i, or to %i in a list that stays at its end", (code, top, bottom) => {
  expect(positionAfterKey(code, at(400, false), 0.8)).toBe(top);
  expect(positionAfterKey(code, at(400, true), 0.8)).toBe(bottom);
});

const list = { top: 100, bottom: 300 };
const [above, inside, below] = [
  { top: 60, bottom: 90 },
  { top: 150, bottom: 180 },
  { top: 400, bottom: 430 },
];
const tall = { top: 0, bottom: 250 };

test.each([
  ["in view", inside, {}, 0],
  ["in view, asked to align", inside, { ifNeed: false }, 50],
  ["above, nearest", above, { block: "nearest" }, -40],
  ["below, nearest", below, { block: "nearest" }, 130],
  ["in the middle", below, { block: "center" }, 215],
  ["too tall for the middle", tall, { block: "center" }, -100],
  ["inside the upper edge", above, { offset: 10 }, -50],
  ["inside the lower edge", below, { block: "end", offset: 10 }, 140],
  ["a fraction above", { top: 99.4, bottom: 120 }, { block: "nearest" }, -1],
  ["a fraction below", { top: 280, bottom: 300.4 }, { block: "nearest" }, 1],
] as const)("scrolling into view: %s", (_, element, options, distance) => {
  expect(distanceToShow(element, list, options)).toBe(distance);
});
