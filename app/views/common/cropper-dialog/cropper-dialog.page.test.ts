import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initLang } from "@/core/lang";
import platform from "@/platform";
import { showImgCropperDialog } from ".";

async function drawPicture(): Promise<File> {
  const canvas = new OffscreenCanvas(600, 400);
  canvas.getContext("2d")?.fillRect(0, 0, 600, 400);
  return new File([await canvas.convertToBlob()], "a.png", { type: "image/png" });
}

test("the picture selected in the dialog is scaled down; without a picture the dialog stays open", async () => {
  await initLang();
  const picture = await drawPicture();
  const open = vi.spyOn(platform.modules.dialog, "showOpenDialog");
  open.mockImplementation((_accept, callback) => callback?.([picture]));
  const done = vi.fn();
  showImgCropperDialog("", done);
  const dialog = page.getByRole("dialog");
  const press = (name: string) => userEvent.click(dialog.getByRole("button", { name }));
  await press("确定");
  await press("更换图片");
  await expect.element(dialog.getByRole("slider")).toBeEnabled();
  expect(done).not.toHaveBeenCalled();
  await press("确定");
  await expect.poll(() => dialog.elements()).toEqual([]);
  const result = new Image();
  result.src = done.mock.calls[0]?.[0];
  await result.decode();
  expect([result.src.slice(0, 14), result.width, result.height]).toEqual([
    "data:image/png",
    100,
    100,
  ]);
});
