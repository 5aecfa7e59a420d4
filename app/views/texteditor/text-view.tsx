import { useAtomValue } from "jotai";
import { useMemo } from "react";
import HighlightCode from "@/components/highlight-code";
import type { TextWindow } from "@/core/files/files-ui";
import isDarkAtom from "@/views/common/is-dark-atom";
import MarkdownText from "@/views/common/markdown-text";
import { cutText } from "./cut-text";

/** Longer code has no colours. */
const COLOURED = 20_000;
/** Longer Markdown is shown as it was written: rendering it would hold up all windows. */
const RENDERED = 500_000;

/** Only parts that are in view are laid out, however long the text is. */
function PlainText({ text, wrap }: { text: string; wrap: boolean }) {
  const parts = useMemo(() => cutText(text), [text]);
  return (
    <pre
      className={wrap ? "app-plain-text wrap" : "app-plain-text"}
      // The browser would add a line break between the parts.
      onCopy={(event) => {
        event.clipboardData.setData("text/plain", getSelection()?.getRangeAt(0).toString() ?? "");
        event.preventDefault();
      }}
    >
      {parts.map(({ start, text: part, lines }) => (
        <span key={start} style={{ containIntrinsicHeight: `auto ${lines}lh` }}>
          {part}
        </span>
      ))}
    </pre>
  );
}

export interface TextViewProps {
  type: NonNullable<TextWindow["type"]>;
  codeLang: string | undefined;
  text: string;
}

export default function TextView({ type, codeLang, text }: TextViewProps) {
  const isDark = useAtomValue(isDarkAtom);
  if (type === "markdown" && text.length <= RENDERED) {
    return <MarkdownText text={text} className="app-markdown-document" />;
  }
  if (type === "code" && text.length <= COLOURED) {
    return <HighlightCode code={text} lang={codeLang} isDark={isDark} />;
  }
  return <PlainText text={text} wrap={type !== "code"} />;
}
