/** Baseline for lists of messages: the same texts in a bare list. */
import { memo, type UIEvent, useState } from "react";

interface PlainMessageProps {
  index: number;
  text: string;
}

const PlainMessage = memo(function PlainMessage({ index, text }: PlainMessageProps) {
  return (
    <div id={`plain-${index}`} style={{ display: "flex", gap: 8, padding: 6 }}>
      <div style={{ width: 30, height: 30, borderRadius: "50%", background: "teal" }} />
      <div style={{ flex: 1 }}>
        <strong>Tom</strong> <time>10:{index % 60}</time>
        <p style={{ margin: 0 }}>{text}</p>
      </div>
    </div>
  );
});

interface PlainListProps {
  messages: readonly PlainMessageProps[];
  startPageSize: number;
}

/** Keeps its distance from the end, and draws older messages when it is scrolled to its top. */
export default function PlainList({ messages, startPageSize }: PlainListProps) {
  const [count, setCount] = useState(startPageSize);
  const load = ({ currentTarget }: UIEvent) => {
    const { scrollTop, scrollHeight, clientHeight } = currentTarget;
    if (scrollHeight - clientHeight + scrollTop < 1) setCount(count + startPageSize);
  };
  const style = { display: "flex", flexDirection: "column-reverse", overflow: "auto" } as const;
  return (
    <div onScroll={load} style={{ ...style, flex: 1 }}>
      <div>
        {messages.slice(-count).map(({ index, text }) => (
          <PlainMessage key={index} index={index} text={text} />
        ))}
      </div>
    </div>
  );
}
