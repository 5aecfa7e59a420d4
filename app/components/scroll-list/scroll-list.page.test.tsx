import { centreOf, dragMouse, moveMouse, turnWheel } from "@tests/mouse";
import { draw as drawView, stage } from "@tests/stage";
import { createRef, type ReactNode } from "react";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { scrollIntoView } from "@/utils/html-helper";
import "@/style/index.css";
import ScrollList, { type ScrollListHandle, type ScrollListProps } from ".";

const ROW = 30;
const HEIGHT = 200;

const handle = createRef<ScrollListHandle>();

afterEach(() => void Reflect.deleteProperty(window, "ontouchstart"));

const useTouchScreen = () => Object.assign(window, { ontouchstart: null });

const rows = (from: number, to: number): ReactNode =>
  Array.from({ length: to - from }, (_, index) => (
    <div key={from + index} id={`row-${from + index}`} style={{ height: ROW }}>
      Row {from + index}
    </div>
  ));

const frames = async (count = 2) => {
  for (let frame = 0; frame < count; frame += 1) await new Promise(requestAnimationFrame);
};

async function draw(children: ReactNode, props: ScrollListProps = {}): Promise<ScrollListHandle> {
  drawView(
    <ScrollList ref={handle} animation={false} style={{ height: HEIGHT, width: 200 }} {...props}>
      {children}
    </ScrollList>,
  );
  await frames();
  return handle.current as ScrollListHandle;
}

const listElement = () => stage.firstElementChild as HTMLElement;
const topOf = (row: number) =>
  (document.getElementById(`row-${row}`)?.getBoundingClientRect().top ?? Number.NaN) -
  listElement().getBoundingClientRect().top;

describe.each([
  ["drawn", () => undefined],
  ["native", useTouchScreen],
])("a %s list that stays at its end", (_, prepare) => {
  beforeEach(() => void prepare());

  test("keeps the visible row at the same pixel when older rows are added above", async () => {
    const list = await draw(rows(100, 150), { stickyToBottom: true });
    expect(topOf(149)).toBe(HEIGHT - ROW);
    for (const position of [313, 50 * ROW - HEIGHT]) {
      list.scrollTo(position, false);
      await frames();
      const before = topOf(120);
      drawView(
        <ScrollList ref={handle} animation={false} style={{ height: HEIGHT }} stickyToBottom>
          {rows(80, 150)}
        </ScrollList>,
      );
      // Check each frame, not only the final position.
      for (let frame = 0; frame < 5; frame += 1) {
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
        expect(topOf(120)).toBe(before);
      }
      await draw(rows(100, 150), { stickyToBottom: true });
      expect(topOf(120)).toBe(before);
    }
  });

  test("shows new rows at its end, and keeps its position while hidden", async () => {
    const list = await draw(rows(0, 50), { stickyToBottom: true });
    await draw(rows(0, 53), { stickyToBottom: true });
    expect(topOf(52)).toBe(HEIGHT - ROW);
    list.scrollTo(400, false);
    await frames();
    const before = topOf(30);
    stage.hidden = true;
    await frames();
    await draw(rows(-20, 53), { stickyToBottom: true });
    expect(list.scrollInfo.position).toBe(400);
    stage.hidden = false;
    await frames(4);
    expect(topOf(30)).toBe(before);
  });
});

test.each([
  ["its content shrinks", 40, HEIGHT],
  ["it becomes higher", 50, HEIGHT + 100],
])("an animated list never shows a gap at its end when %s", async (_, count, height) => {
  const list = await draw(rows(0, 50), { stickyToBottom: true, animation: true });
  list.scrollTo(50 * ROW, false);
  await expect.poll(() => topOf(0)).toBe(0);
  // Movements in quick succession aren't animated anyway.
  await expect.poll(() => listElement().className).not.toContain("is-scrolling");
  const show = async (rowCount: number, listHeight: number, frameCount: number) => {
    drawView(
      <ScrollList ref={handle} style={{ height: listHeight, width: 200 }} stickyToBottom>
        {rows(0, rowCount)}
      </ScrollList>,
    );
    for (let frame = 0; frame < frameCount; frame += 1) {
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      expect(topOf(0)).toBe(0);
    }
  };
  // Only for a moment, then for good.
  await show(count, height, 1);
  await show(50, HEIGHT, 1);
  await show(count, height, 5);
});

test("a native list follows the user's scrolling and corrections, also immediately after it has grown", async () => {
  useTouchScreen();
  const list = await draw(rows(0, 50), { stickyToBottom: true });
  expect(list.scrollToElement).toBeUndefined();
  list.scrollTo(300);
  await frames();
  await draw(rows(0, 51), { stickyToBottom: true });
  list.scrollTo(300 + ROW);
  await frames(4);
  expect(list.scrollInfo.position).toBe(300 + ROW);
  await turnWheel(centreOf(listElement()), -90);
  await expect.poll(() => list.scrollInfo.position).toBe(300 + ROW + 90);
});

test("each step of the mouse wheel scrolls, first an inner box up to its end, then the list", async () => {
  const list = await draw(
    <>
      <div id="inner" style={{ height: 60, overflow: "auto" }}>
        <div style={{ height: 160 }} />
      </div>
      {rows(0, 50)}
    </>,
  );
  const inner = document.getElementById("inner") as HTMLElement;
  const box = centreOf(inner);
  const outside = centreOf(document.getElementById("row-2") as Element);
  const start = performance.timeOrigin; // the earliest possible time in a page
  const PAUSE = 400;
  const turn = async (point: typeof box, distance: number, time: number) => {
    await turnWheel(point, distance, start + time);
    await frames(3);
  };
  await moveMouse(outside);
  await turn(outside, 50, 0);
  await turn(outside, 20, PAUSE);
  await turn(outside, -70, 2 * PAUSE);
  await expect.poll(() => list.scrollInfo.position).toBe(0);

  await turn(box, 100, 3 * PAUSE);
  await expect.poll(() => inner.scrollTop).toBe(100);
  await turn(box, 30, 3 * PAUSE + 100);
  expect(list.scrollInfo.position).toBe(0);
  await turn(box, 30, 5 * PAUSE);
  expect(list.scrollInfo.position).toBe(30);
  expect(inner.scrollTop).toBe(100);
});

test("an embedded page that moves under the pointer doesn't stop the wheel", async () => {
  const list = await draw(
    <>
      {rows(0, 3)}
      <iframe title="Page" srcDoc="" style={{ height: 150 }} />
      {rows(3, 60)}
    </>,
    { scrollbarHideDelay: 60_000 },
  );
  const point = centreOf(document.getElementById("row-1") as Element);
  await moveMouse(point);
  for (const position of [60, 120, 180]) {
    await turnWheel(point, 60);
    await expect.poll(() => list.scrollInfo.position).toBe(position);
  }
});

test("keys scroll the list unless the focused control uses them", async () => {
  const list = await draw(
    <>
      {rows(0, 10)}
      <button type="button">Button</button>
      <input aria-label="Field" />
      {rows(10, 50)}
    </>,
  );
  const press = async (keys: string) => {
    await userEvent.keyboard(keys);
    await frames();
    return list.scrollInfo.position;
  };
  listElement().focus();
  expect(await press("{ArrowDown}")).toBe(40);
  expect(await press("{PageDown}")).toBe(200);
  expect(await press("{Home}")).toBe(0);

  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.textContent).toBe("Button");
  await frames();
  const shown = list.scrollInfo.position;
  expect(centreOf(document.activeElement as Element).y).toBeLessThan(HEIGHT);
  expect(shown).toBeGreaterThan(0);
  expect(listElement().scrollTop).toBe(0);
  expect(await press(" {ArrowDown}")).toBe(shown);
  expect(await press("{PageDown}")).toBe(shown + 160);
  stage.querySelector("input")?.focus();
  await frames();
  const inField = list.scrollInfo.position;
  expect(await press("{End}{PageDown}")).toBe(inField);
});

test("the scrollbar jumps to the clicked position and follows the mouse, also over frames", async () => {
  const list = await draw(
    <>
      <iframe title="Page" srcDoc="" style={{ width: 150, height: 150 }} />
      {rows(0, 60)}
    </>,
    { scrollbarHideDelay: 60_000 },
  );
  const { right, top } = listElement().getBoundingClientRect();
  const largest = list.scrollInfo.scrollHeight - HEIGHT;
  await dragMouse(
    { x: right - 4, y: top + 5 },
    { x: right - 4, y: top + 20 },
    { x: right - 90, y: top + 91 },
  );
  const followed = Math.floor((86 / (HEIGHT - 28)) * largest);
  await expect.poll(() => list.scrollInfo.position).toBe(followed);
  await dragMouse({ x: right - 4, y: top + HEIGHT - 1 });
  await expect.poll(() => list.scrollInfo.isStickiedAtEnd).toBe(true);
  expect(listElement().classList).toContain("is-scrolling");
});

test("scrolls to rows during an animation, reports the end once, and doesn't render again", async () => {
  const drawn = vi.fn();
  const Counted = () => {
    drawn();
    return rows(0, 60);
  };
  const onScrollToEnd = vi.fn();
  const list = await draw(<Counted />, { animation: true, onScrollToEnd });
  drawn.mockClear();
  const show = (row: number, options = {}) =>
    scrollIntoView(document.getElementById(`row-${row}`), { behavior: "smooth", ...options });
  show(20);
  await frames();
  show(21);
  await frames();
  await expect.poll(() => topOf(21)).toBe(HEIGHT - ROW);
  expect(list.scrollToElement?.(document.getElementById("row-20"))).toBe(false);
  show(40, { block: "start" });
  await expect.poll(() => topOf(40)).toBe(0);

  for (const position of [1e9, 0, 1e9]) {
    list.scrollTo(position, false);
    await frames();
  }
  expect(onScrollToEnd).toHaveBeenCalledTimes(2);
  expect(drawn).not.toHaveBeenCalled();
});
