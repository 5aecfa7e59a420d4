import { afterEach, expect, test, vi } from "vitest";
import { base64ToFile, fileToBase64 } from "./file-helper";
import { appendScript, scrollIntoView } from "./html-helper";
import { getImageSize } from "./image";
import { WindowSizeInfo, windowSizeTypeSubject } from "./window-size-info";

afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

test("a file is the same after conversion to a data URL", async () => {
  const { base64, name } = await fileToBase64(new File(["text"], "a.txt", { type: "text/plain" }));
  const file = await base64ToFile(base64, name);
  expect([file.name, file.type, await file.text()]).toEqual(["a.txt", "text/plain", "text"]);
  expect((await base64ToFile(base64)).name).toMatch(/^\d+4\.plain$/);
});

test("returns the size of a picture, or the reason why it can't be read", async () => {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width: 7, height: 3 });
  expect(await getImageSize(canvas.toDataURL())).toEqual({ width: 7, height: 3 });
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  await expect(getImageSize("data:image/png;base64,AAAA")).rejects.toBeTruthy();
  expect(error).toHaveBeenCalledWith('Cannot load image from "data:image/png;base64,AAAA".');
});

test("a script with the same id is only loaded once", () => {
  const address = "data:text/javascript,";
  expect(appendScript(address, "own")).toBe(appendScript(address, "own"));
  expect(appendScript(address)).toMatch(/^data_3Atext_2Fjavascript_2C__\d+$/);
  expect(document.body.querySelectorAll("script")).toHaveLength(2);
});

test("a scroll list scrolls its elements itself", () => {
  const list = document.createElement("div");
  list.className = "scroll-list";
  const element = list.appendChild(document.createElement("p"));
  document.body.append(list);
  const asked = vi.fn();
  document.addEventListener("scrolllist", asked, { once: true });
  expect(scrollIntoView(element, true)).toBe(true);
  expect(asked.mock.calls[0]?.[0].detail).toEqual([
    "scrollToElement",
    element,
    { behavior: "smooth", block: "nearest", ifNeed: true },
  ]);
  expect(scrollIntoView(null)).toBe(false);
});

test("a change of the window's width is only reported if its size class changes", () => {
  const types = [499, 500, 739, 740, 1079, 1080].map((width) => new WindowSizeInfo(width).type);
  expect(types).toEqual([1, 2, 2, 3, 3, 4]);

  const width = vi.spyOn(window, "innerWidth", "get");
  const widths: number[] = [];
  const resize = (size: number): void => {
    width.mockReturnValue(size);
    window.dispatchEvent(new Event("resize"));
  };
  resize(600);
  const subscription = windowSizeTypeSubject.subscribe((info) => widths.push(info.width));
  for (const size of [800, 900, 1100]) resize(size);
  subscription.unsubscribe();
  resize(300);
  expect(widths).toEqual([600, 800, 1100]);
});
