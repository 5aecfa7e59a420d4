import { type ReactNode, useRef, useState } from "react";
import Button from "@/components/button";
import ListItem from "@/components/list-item";
import { avatarOf, type SampleSet, useNames } from "@/components/samples";
import ScrollList, { ScrollListClassic, type ScrollListHandle } from ".";

const HEIGHT = "9rem";

function People({ count }: { count: number }) {
  const names = useNames();
  return Array.from({ length: count }, (_, index) => {
    const name = names[index % names.length] ?? "";
    return (
      <ListItem
        key={index}
        avatar={avatarOf(name)}
        title={name}
        subtitle={`10:${String(index % 60).padStart(2, "0")}`}
        onClick={() => undefined}
      />
    );
  });
}

const lines = (from: number, to: number): ReactNode =>
  Array.from({ length: to - from }, (_, index) => (
    <p key={from + index} className="user-selectable">
      {from + index}　同步延迟降到 172 ms，比 8.1 低了八成。
    </p>
  ));

/** A list that sticks to its bottom, like messages: older lines are added above, new ones below. */
function Messages({ isNative = false }) {
  const list = useRef<ScrollListHandle>(null);
  const [range, setRange] = useState({ from: 100, to: 140 });
  const List = isNative ? ScrollListClassic : ScrollList;
  return (
    <div className="kit-column">
      <List ref={list} stickyToBottom aria-label="Messages" style={{ height: HEIGHT }}>
        {lines(range.from, range.to)}
      </List>
      <div className="kit-row">
        <Button label="Older" onClick={() => setRange({ ...range, from: range.from - 20 })} />
        <Button label="New" onClick={() => setRange({ ...range, to: range.to + 1 })} />
        <Button label="To the newest" onClick={() => list.current?.scrollToBegin()} />
      </div>
    </div>
  );
}

export default {
  title: "Scroll list",
  samples: {
    people: {
      title: "Stuck to its top",
      draw: () => (
        <ScrollList aria-label="People" className="list" style={{ height: HEIGHT }}>
          <People count={60} />
        </ScrollList>
      ),
    },
    messages: { title: "Stuck to its bottom", draw: () => <Messages /> },
    native: { title: "On a touch screen", draw: () => <Messages isNative /> },
    short: {
      title: "With room to spare",
      draw: () => (
        <ScrollList aria-label="Few people" stickyToBottom style={{ height: HEIGHT }}>
          <People count={2} />
        </ScrollList>
      ),
    },
  },
} satisfies SampleSet;
