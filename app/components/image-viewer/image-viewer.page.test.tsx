import {
  centreOf,
  doubleClick,
  dragMouse,
  moveMouse,
  type Point,
  pressMouse,
  releaseMouse,
} from "@tests/mouse";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "@/style/index.css";
import AdvancedImageViewer from "@/components/advanced-image-viewer";
import MediaPreview, { type MediaItem, type MediaObtainer } from "@/components/media-preview";
import { showMediaPreviewDialog } from "@/components/media-preview-dialog";
import { drawPicture } from "@/components/sample-pictures";
import fuid from "@/utils/fuid";

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

async function findPicture(): Promise<HTMLElement> {
  await expect.poll(() => find(".image-viewer-picture:not(.loading)")).not.toBeNull();
  return find(".image-viewer-picture") as HTMLElement;
}
async function click(point: Point): Promise<void> {
  await moveMouse(point);
  await pressMouse(point);
  await releaseMouse(point);
}

test("a click closes the viewer, a double click resets it, and a large picture can be dragged to its edge", async () => {
  const close = vi.fn();
  draw(<AdvancedImageViewer src={drawPicture(400, 200)} showActions onRequestClose={close} />);
  const picture = await findPicture();
  const zoomIn = find(".image-viewer-actions > :nth-child(2)") as HTMLElement;
  await click(centreOf(zoomIn));
  await click(centreOf(zoomIn));
  await expect.poll(() => picture.getBoundingClientRect().width).toBe(900);
  const centre = { x: 200, y: 180 };
  await dragMouse(centre, { x: 300, y: 180 }, { x: 395, y: 180 });
  await dragMouse(centre, { x: 300, y: 180 }, { x: 395, y: 180 });
  const edge = stage.getBoundingClientRect().left;
  await expect.poll(() => picture.getBoundingClientRect().left).toBeCloseTo(edge);
  await wait(400);
  expect(close).not.toHaveBeenCalled();

  await moveMouse(centre);
  await doubleClick(centre);
  await expect.poll(() => picture.getBoundingClientRect().width).toBe(400);
  await wait(400);
  expect(close).not.toHaveBeenCalled();

  await userEvent.click(picture, { button: "right" });
  await wait(400);
  expect(close).not.toHaveBeenCalled();
  await click(centre);
  await expect.poll(() => close.mock.calls.length).toBe(1);
});

test("a rotated picture can be zoomed with the keyboard, and a full rotation doesn't turn back", async () => {
  draw(<MediaPreview obtainer={{ current: { src: drawPicture(200, 100) } }} showActions />);
  const picture = await findPicture();
  const [, zoomIn, , turn] = document.querySelectorAll<HTMLElement>(".image-viewer-actions > *");
  turn?.click();
  await expect.poll(() => zoomIn?.ariaDisabled).toBe("true");
  await userEvent.keyboard("{ArrowUp}");
  await expect.poll(() => picture.style.transform).toBe("scale(1.5) rotate(-90deg)");
  for (const degrees of [-180, -270]) {
    turn?.click();
    await expect.poll(() => picture.style.transform).toContain(`rotate(${degrees}deg)`);
  }
  turn?.click();
  await expect.poll(() => picture.style.transform).toBe("scale(1) rotate(0deg)");
  await expect.poll(() => document.body.classList.contains("no-animation")).toBe(false);
});

/** Creates a large single-colour picture with a small file size. */
async function createGiant(side: number): Promise<string> {
  const row = Math.ceil(side / 8) + 1;
  const packed = new Blob([new Uint8Array(row * side)])
    .stream()
    .pipeThrough(new CompressionStream("deflate"));
  const data = new Uint8Array(await new Response(packed).arrayBuffer());
  const table = Array.from({ length: 256 }, (_, index) => {
    let value = index;
    for (let bit = 0; bit < 8; bit += 1)
      value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
    return value;
  });
  const part = (name: string, content: Uint8Array) => {
    const bytes = new Uint8Array(content.length + 12);
    const view = new DataView(bytes.buffer);
    view.setUint32(0, content.length);
    bytes.set(new TextEncoder().encode(name), 4);
    bytes.set(content, 8);
    let sum = -1;
    for (const byte of bytes.subarray(4, -4)) sum = (table[(sum ^ byte) & 255] ?? 0) ^ (sum >>> 8);
    view.setUint32(content.length + 8, ~sum >>> 0);
    return bytes;
  };
  const header = new Uint8Array(13);
  new DataView(header.buffer).setUint32(0, side);
  new DataView(header.buffer).setUint32(4, side);
  header[8] = 1;
  const signature = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10]);
  const parts = [
    signature,
    part("IHDR", header),
    part("IDAT", data),
    part("IEND", new Uint8Array()),
  ];
  return URL.createObjectURL(new Blob(parts, { type: "image/png" }));
}

test("damaged, huge and endless pictures can be closed by key or click; the previous picture stays reachable", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const endless = new Promise<never>(() => undefined);
  const giant = await createGiant(20_000);
  const items: MediaItem[] = [
    { src: drawPicture(300, 200), title: "first", next: true },
    { src: "data:image/png,damaged", prev: true, next: true },
    { src: giant, title: "giant", prev: true, next: true },
    { src: "", errorMessage: "recalled", prev: true, next: true },
  ];
  const given: unknown[] = [];
  const take = (step: number) => (item: MediaItem) => {
    given.push(item);
    const next = items[items.indexOf(item) + step];
    return next ? Promise.resolve(next) : Promise.reject(new Error("gone"));
  };
  const shown = vi.fn();
  draw(
    <MediaPreview
      title
      obtainer={{ current: items[0], obtainNext: take(1), obtainPrev: take(-1) }}
      onShow={shown}
    />,
  );
  await findPicture();
  await userEvent.keyboard("{ArrowLeft}"); // the obtainer is asked, because `prev` is unknown, and finds nothing
  await findPicture();
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => find(".media-broken")).not.toBeNull();
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => find(".media-preview-title")?.textContent).toContain("giant");
  await expect.poll(() => find(".media-broken")).not.toBeNull();
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => find(".note")?.textContent).toContain("recalled");
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => find(".note")?.textContent).toContain("recalled");
  expect(given).toEqual([items[0], items[0], items[1], items[2], items[3]]);
  expect(given.every((item) => items.includes(item as MediaItem))).toBe(true);
  expect(shown.mock.calls.map(([item]) => items.indexOf(item))).toEqual([1, 2, 3]);
  URL.revokeObjectURL(giant);

  showMediaPreviewDialog({ current: items[0], obtainNext: () => endless });
  await expect.poll(() => find(".layer-image-viewer.in .image-viewer-picture")).not.toBeNull();
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(() => find(".layer-image-viewer .mdi-loading")).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => find(".layer-image-viewer")).toBeNull();
});

test("a file that isn't a picture can be closed with a click beside it, and one that can't be loaded ends the wait", async () => {
  const close = vi.fn();
  const video = { src: URL.createObjectURL(new MediaSource()), mediaType: "video" } as const;
  const show = (obtainer: MediaObtainer) =>
    draw(<MediaPreview key={fuid()} obtainer={obtainer} onRequestClose={close} />);
  const corner = () => {
    const { left, top } = stage.getBoundingClientRect();
    return { x: left + 200, y: top + 5 };
  };
  const endless = () => new Promise<never>(() => undefined);
  show({ current: { ...video, next: true }, obtainNext: endless });
  await click(centreOf(find(".media-preview video") as HTMLElement));
  await click(centreOf(find(".media-preview-step.next") as HTMLElement));
  await expect.poll(() => find(".media-preview .mdi-loading")).not.toBeNull();
  expect(close).not.toHaveBeenCalled();
  await click(corner());
  expect(close).toHaveBeenCalledOnce();

  show({ current: { title: "gone" }, obtainCurrent: async () => null });
  await expect.poll(() => find(".media-preview .media-broken")).not.toBeNull();
});
