import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { initLang } from "@/core/lang";
import MapView from "./map-view";

const SIZE = 3000;

test("a map with thousands of branches is drawn as far as it is visible, in the order of the file", async () => {
  await initLang();
  const branches = Array.from({ length: SIZE }, (_, index) => `<node TEXT="${index}"/>`);
  const xml = `<map><node TEXT="root">${branches.join("")}</node></map>`;
  draw(<MapView xml={xml} title="a.mm" />);
  const readSide = (side: string) =>
    [...stage.querySelectorAll(`.${side} .me-tpc`)].map(({ textContent }) => Number(textContent));
  await expect.poll(() => stage.querySelector(".lines path")).not.toBeNull();
  expect(readSide("lhs").length).toBeLessThan(SIZE / 10);
  const before = readSide("lhs").length;

  const wheel = { deltaY: 300, ctrlKey: true, bubbles: true, cancelable: true };
  const map = stage.querySelector(".map-container");
  for (let turn = 0; turn < 50; turn++) map?.dispatchEvent(new WheelEvent("wheel", wheel));
  await expect.poll(() => readSide("lhs").length).toBeGreaterThan(before);
  for (const [side, first] of [
    ["lhs", 0],
    ["rhs", 1],
  ] as const) {
    const shown = readSide(side);
    expect(shown).toEqual(shown.map((_, index) => 2 * index + first));
  }
});
