/** Tests positions at page zooms from 50% to 200%. */
import { centreOf, dragMouse, type Point } from "@tests/mouse";
import { draw, stage } from "@tests/stage";
import { createRef } from "react";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import "@/style/index.css";
import AdvancedImageViewer, { type ImageViewerHandle } from "./advanced-image-viewer";
import { showContextMenu } from "./context-menu";
import { ImgCropper } from "./cropper";
import Display from "./display";
import { showPopover } from "./popover";
import { drawPicture } from "./sample-pictures";
import ScrollList, { type ScrollListHandle } from "./scroll-list";
import SplitPane from "./split-pane";

const boxOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();

describe.each([0.5, 1, 1.5])("on a page zoomed by %d", (zoom) => {
  let opener: HTMLButtonElement;
  beforeEach(() => {
    document.documentElement.style.zoom = String(zoom);
    const style = { position: "fixed", left: 20, top: 100, width: 80, height: 20 } as const;
    draw(<button type="button" style={style} />);
    opener = stage.querySelector("button") as HTMLButtonElement;
  });
  afterEach(async () => {
    document.documentElement.style.zoom = "";
    Display.remove("box");
    await expect.poll(() => boxOf("#box")).toBeUndefined();
  });

  test("menus open at the pointer or their button, and stay inside the window", async () => {
    const items = Array.from({ length: 200 }, (_, index) => `Item ${index}`);
    const show = (position: object, count: number) =>
      new Promise<void>((resolve) =>
        showContextMenu(position, items.slice(0, count), { id: "box" }, resolve),
      );
    await show({ x: 60, y: 90 }, 2);
    expect(boxOf("#box")).toMatchObject({ left: 60, top: 90 });
    const measured = opener.getBoundingClientRect();
    for (const trigger of [{ triggerElement: opener }, { triggerElementBounding: measured }]) {
      await show({ ...trigger, direction: "below-left" }, 2);
      expect(boxOf("#box")).toMatchObject({ left: measured.left, top: measured.bottom });
    }
    await show({ x: 60, y: 90 }, 200);
    expect(boxOf("#box")?.top).toBe(0);
    expect(boxOf("#box")?.bottom).toBeCloseTo(window.innerHeight, 0);
  });

  test("a menu whose content is loaded later stays inside the window", async () => {
    const view = <div id="late" style={{ width: 50, height: 10 }} />;
    const position = { x: 60, y: window.innerHeight - 20 * zoom };
    await new Promise<void>((resolve) =>
      showContextMenu(position, [{ render: () => view }], { id: "box" }, resolve),
    );
    (document.getElementById("late") as HTMLElement).style.height = "200px";
    await expect.poll(() => boxOf("#box")?.bottom).toBeLessThanOrEqual(window.innerHeight);
  });

  test("popovers are placed next to their anchor", async () => {
    const options = { id: "box", width: 60, animation: false } as const;
    await new Promise((resolve) =>
      showPopover({ target: opener, placement: "bottom" }, "Text", options, resolve),
    );
    const anchor = opener.getBoundingClientRect();
    expect(boxOf("#box .display-arrow")?.top).toBeCloseTo(anchor.bottom + 2 * zoom, 0);
    expect(boxOf("#box")?.left).toBeCloseTo(anchor.left + 10 * zoom, 0);
  });

  test("a popover that becomes too high moves away from its anchor", async () => {
    const options = { id: "box", width: 60, height: 20, growing: true, animation: false } as const;
    opener.style.top = "300px";
    await new Promise((resolve) =>
      showPopover(
        { target: opener, placement: "top" },
        <div style={{ height: 100 }} />,
        options,
        resolve,
      ),
    );
    expect(boxOf("#box")?.height).toBeGreaterThan(100 * zoom);
    expect(boxOf("#box .display-arrow")?.bottom).toBeCloseTo(
      opener.getBoundingClientRect().top - 2 * zoom,
      0,
    );
  });

  test("lists scroll a row to their edge", async () => {
    const list = createRef<ScrollListHandle>();
    const rows = Array.from({ length: 50 }, (_, index) => (
      <div key={index} id={`row-${index}`} style={{ height: 30 }} />
    ));
    draw(
      <ScrollList ref={list} animation={false} style={{ height: 200 }} stickyToBottom>
        {rows}
      </ScrollList>,
    );
    await expect.poll(() => list.current?.scrollInfo.scrollHeight).toBe(1500);
    list.current?.scrollToElement?.(document.getElementById("row-20"));
    list.current?.settle?.();
    expect(boxOf("#row-20")?.top).toBeCloseTo(boxOf(".scroll-list")?.top ?? Number.NaN, 0);
  });

  /** Returns how far an element moves when the mouse moves 30 pixels to the right. */
  async function drag(grip: string, moved = grip): Promise<number> {
    await expect.poll(() => boxOf(grip)).toBeDefined();
    const from = centreOf(document.querySelector(grip) as Element);
    const to = (distance: number): Point => ({ x: from.x + distance, y: from.y });
    const { left = Number.NaN } = boxOf(moved) ?? {};
    await dragMouse(from, to(10), to(30));
    await expect.poll(() => boxOf(moved)?.left).not.toBe(left);
    return (boxOf(moved)?.left ?? Number.NaN) - left;
  }

  test("a separator, a large picture and a cropped one follow the pointer", async () => {
    draw(
      <SplitPane defaultSize={100}>
        <p>first</p>
        <p>second</p>
      </SplitPane>,
    );
    expect(await drag(".Resizer")).toBeCloseTo(30, 0);

    const viewer = createRef<ImageViewerHandle>();
    draw(<AdvancedImageViewer ref={viewer} src={drawPicture(400, 300)} />);
    const picture = ".image-viewer-picture:not(.loading)";
    await expect.poll(() => boxOf(picture)).toBeDefined();
    viewer.current?.zoomIn();
    await expect.poll(() => boxOf(picture)?.width).toBe(600 * zoom);
    expect(await drag(picture)).toBeCloseTo(30, 0);

    draw(<ImgCropper inputImage={drawPicture(900, 300)} />);
    expect(await drag(".cropper-drag-box", ".cropper-canvas")).toBeCloseTo(30, 0);
    expect(boxOf(".cropper-container")?.width).toBeCloseTo(200 * zoom, 0);
  });
});
