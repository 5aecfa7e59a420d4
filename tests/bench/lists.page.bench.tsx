/*
 * Measures how much main-thread work list components need, beside a plain box or a shorter copy of
 * themselves. The scrolling test mounts a plain overflow box and a ScrollList with the same 1,000
 * elements, moves each for 90 frames and compares the work per frame. The other test runs the same
 * two comparisons for both entries of a table of lists: opening a long one, and pressing its last
 * child while many rows are shown. Mounting goes through flushSync, so the DOM is complete when
 * mount returns.
 */
import { createRef, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import GroupList from "@/components/group-list";
import GrowingList from "@/components/growing-list";
import ListItem from "@/components/list-item";
import ScrollList, { type ScrollListHandle } from "@/components/scroll-list";
import "@/style/index.css";
import { readWork, watchMainThread } from "./main-thread";
import { compare, report } from "./ratio";

const FRAME = 1000 / 60;
const FRAMES = 90;
/**
 * Pixels per frame. The last of the 90 frames is at 89 * 97 = 8,633 px, far from the end of 1,000
 * rows that are at least 42 px high, so no frame is spent standing still at the bottom.
 */
const STEP = 97;

/**
 * Counts calls of Message over both lists, so it has to be reset after mounting and before
 * scrolling.
 */
let drawnRows = 0;

function Message({ index }: { index: number }) {
  drawnRows += 1;
  return (
    <div style={{ display: "flex", gap: 8, padding: 6 }}>
      <div style={{ width: 30, height: 30, borderRadius: "50%", background: "teal" }} />
      <div style={{ flex: 1, minWidth: 0 }}>
        <strong>许若彤</strong> <time>10:{index % 60}</time>
        <p>
          同步延迟降到 172 ms，比 8.1 低了八成。<code>cold start {index}</code> is down to 0.8 s on
          the old machines, <a href="#list">see the list</a>.
        </p>
      </div>
    </div>
  );
}

function mount(view: ReactNode): { holder: HTMLElement; remove: () => void } {
  const holder = document.createElement("div");
  document.body.append(holder);
  const root = createRoot(holder);
  flushSync(() => root.render(view));
  return {
    holder,
    remove: () => {
      root.unmount();
      holder.remove();
    },
  };
}

/** Work of the page's main thread while something moves in each frame. */
async function workOf(move: (frame: number) => void): Promise<number> {
  const before = await readWork();
  for (let frame = 0; frame < FRAMES; frame += 1) {
    move(frame);
    // Lets the browser handle the move before the next one. The idle part of the frame does not
    // count, since readWork reports busy time only.
    await new Promise(requestAnimationFrame);
  }
  return ((await readWork()) - before) / FRAMES;
}

test("scrolling 1,000 messages", async () => {
  const size = { width: 600, height: 500 };
  const indexes = Array.from({ length: 1000 }, (_, index) => index);
  // Both lists get these same element objects. React can skip a row whose element has not changed,
  // even when the list around it renders again.
  const messages = indexes.map((index) => <Message key={index} index={index} />);
  const list = createRef<ScrollListHandle>();
  const { holder, remove } = mount(
    <>
      <div style={{ ...size, overflow: "auto" }}>{messages}</div>
      <ScrollList ref={list} style={size}>
        {messages}
      </ScrollList>
    </>,
  );
  const plain = holder.firstElementChild as HTMLElement;
  drawnRows = 0;
  await watchMainThread();
  const baseline = await workOf((frame) => {
    plain.scrollTop = frame * STEP;
  });
  const own = await workOf((frame) => list.current?.scrollTo(frame * STEP));
  // Scrolling may move rows but must not render any message again, in either list.
  expect(drawnRows).toBe(0);
  console.log(`a step: ${own.toFixed(2)} ms, in a plain box ${baseline.toFixed(2)} ms`);
  // The difference is given as a share of a frame: 0.5 is about 8.3 ms more than the plain box
  // needs.
  report(
    "frames that a step of scrolling takes beyond a plain box's",
    (own - baseline) / FRAME,
    0.5,
  );
  remove();
});

const row = (index: number) => <ListItem key={index} icon="file-outline" title={`Row ${index}`} />;
const items = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));

interface ListOptions {
  count: number;
  startPageSize?: number;
}

const lists = {
  "growing list": ({ count, startPageSize = 20 }: ListOptions) => (
    <GrowingList count={count} startPageSize={startPageSize} itemRender={row} />
  ),
  "grouped list": ({ count, startPageSize = 20 }: ListOptions) => (
    <GroupList<{ id: number }>
      group={{ root: true, list: items(count) }}
      hideEmptyGroup={false}
      startPageSize={startPageSize}
      itemCreator={({ id }) => row(id)}
    />
  ),
};

test.each(Object.entries(lists))("a long %s", async (name, render) => {
  const open = (count: number) => {
    // The element and its items are created here, outside the returned function, so building
    // 50,000 objects is not part of opening the list.
    const view = render({ count });
    return () => {
      for (let time = 0; time < 20; time += 1) {
        const { holder, remove } = mount(view);
        // Reading the rectangle forces the layout, which would otherwise be put off and missed by
        // the measurement.
        holder.getBoundingClientRect();
        remove();
      }
    };
  };
  await compare({
    name: `opening a ${name} of 50,000 rows against one of 100`,
    baseline: open(100),
    subject: open(50_000),
    atMost: 1.5,
    rounds: 9,
  });

  const growing = (shown: number) => {
    const { holder } = mount(render({ count: 50_000, startPageSize: shown }));
    // The list stays mounted between calls, so each call goes on from the rows that the one before
    // has added.
    return () => {
      for (let click = 0; click < 10; click += 1) {
        // The control for more rows is taken to be the last child of the list's root. It is looked
        // up again for each click, because the click changes the children.
        const more = [...(holder.firstElementChild?.children ?? [])].at(-1) as HTMLElement;
        flushSync(() => more.click());
        more.getBoundingClientRect();
      }
    };
  };
  await compare({
    name: `"more" in a ${name} that shows 1,000 rows against one that shows 20`,
    baseline: growing(20),
    subject: growing(1000),
    atMost: 2,
    rounds: 9,
  });
});
