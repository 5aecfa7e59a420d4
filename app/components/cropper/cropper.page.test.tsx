import { draw, stage } from "@tests/stage";
import { createRef } from "react";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "@/style/index.css";
import { ImgCropper, type ImgCropperHandle } from ".";

/**
 * Draws a picture that is red on the left, blue on the right, with a narrow green stripe between.
 */
function drawStripes(width: number, height: number): string {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  const context = canvas.getContext("2d") as CanvasRenderingContext2D;
  for (const [colour, from] of [
    ["red", 0],
    ["green", 0.45],
    ["blue", 0.55],
  ] as const) {
    context.fillStyle = colour;
    context.fillRect(from * width, 0, width, height);
  }
  return canvas.toDataURL();
}

test("a picture can be zoomed up to the limit and its centre is returned; a damaged one changes nothing", async () => {
  const ref = createRef<ImgCropperHandle>();
  draw(<ImgCropper ref={ref} inputImage={drawStripes(2000, 1000)} />);
  const slider = stage.querySelector("input") as HTMLInputElement;
  await expect.poll(() => slider.disabled).toBe(false);
  expect([slider.min, slider.max].map(Number)).toEqual([0.2, expect.closeTo(0.6)]);

  const colourAt = (x: number) => {
    const canvas = ref.current?.cropperRef.current?.getCroppedCanvas({ width: 100, height: 100 });
    expect(canvas?.width).toBe(100);
    return [...(canvas?.getContext("2d")?.getImageData(x, 50, 1, 1).data ?? [])];
  };
  expect([colourAt(5), colourAt(95)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
  slider.focus();
  await userEvent.keyboard("{End}");
  await expect.poll(() => slider.valueAsNumber).toBeCloseTo(0.6);
  expect(colourAt(35)).toEqual([0, 128, 0, 255]);
  ref.current?.cropperRef.current?.zoom(1);
  await expect.poll(() => slider.valueAsNumber).toBeCloseTo(0.6);

  ref.current?.setImage("data:image/png,damaged");
  await expect.poll(() => document.querySelector(".messager")).not.toBeNull();
  expect(colourAt(50)).toEqual([0, 128, 0, 255]);
  ref.current?.setImage(drawStripes(400, 400));
  await expect.poll(() => Number(slider.min)).toBe(0.5);
});
