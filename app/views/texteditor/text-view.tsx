import { useAtomValue } from "jotai";
import { type ClipboardEvent, type CSSProperties, useMemo } from "react";
import HighlightCode from "@/components/highlight-code";
import type { TextWindow } from "@/core/files/files-ui";
import { cutText, type TextPart } from "@/utils/cut-text";
import isDarkAtom from "@/views/common/is-dark-atom";
import MarkdownText from "@/views/common/markdown-text";

/** Maximum length of highlighted code. */
const COLOURED = 20_000;
/**
 * Maximum length of rendered Markdown. Longer texts are shown as source, because rendering would
 * block all windows.
 */
const RENDERED = 100_000;

const PARTS_PER_GROUP = 40;

const heightOf = (parts: readonly TextPart[]): CSSProperties => ({
  containIntrinsicHeight: `auto ${parts.reduce((sum, { lines }) => sum + lines, 0)}lh`,
});

function groupParts(parts: readonly TextPart[]): readonly (readonly TextPart[])[] {
  const count = Math.ceil(parts.length / PARTS_PER_GROUP);
  return Array.from({ length: count }, (_, index) =>
    parts.slice(index * PARTS_PER_GROUP, (index + 1) * PARTS_PER_GROUP),
  );
}

/** Copies the exact text. The browser would add line breaks between the parts. */
function copySelection(event: ClipboardEvent): void {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return;
  event.clipboardData.setData("text/plain", selection.getRangeAt(0).toString());
  event.preventDefault();
}

/**
 * Long texts are split into parts, so that only visible ones are laid out. The parts are grouped, because
 * the browser checks all siblings in every frame, which is slow for thousands of them.
 */
function PlainText({ text, wrap }: { text: string; wrap: boolean }) {
  const groups = useMemo(() => groupParts(cutText(text)), [text]);
  return (
    <pre className={wrap ? "app-plain-text wrap" : "app-plain-text"} onCopy={copySelection}>
      {groups.map((parts) => (
        <span key={parts[0]?.start} style={heightOf(parts)}>
          {parts.map((part) => (
            <span key={part.start} style={heightOf([part])}>
              {part.text}
            </span>
          ))}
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
