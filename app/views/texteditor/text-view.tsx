import { useAtomValue } from "jotai";
import { useMemo } from "react";
import HighlightCode from "@/components/highlight-code";
import type { TextWindow } from "@/core/files/files-ui";
import isDarkAtom from "@/views/common/is-dark-atom";
import MarkdownText from "@/views/common/markdown-text";
import { cutText } from "./cut-text";

/** Maximum length of highlighted code. */
const COLOURED = 20_000;
/**
 * Maximum length of rendered Markdown. Longer texts are shown as source, because rendering would
 * block all windows.
 */
const RENDERED = 500_000;

/** Long texts are split into parts, so that only visible ones are laid out. */
function PlainText({ text, wrap }: { text: string; wrap: boolean }) {
  const parts = useMemo(() => cutText(text), [text]);
  return (
    <pre
      className={wrap ? "app-plain-text wrap" : "app-plain-text"}
      // The browser would add line breaks between the parts.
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
