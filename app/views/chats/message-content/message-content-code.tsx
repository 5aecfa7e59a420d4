import { useAtomValue } from "jotai";
import { type HTMLAttributes, memo, useLayoutEffect, useRef, useState } from "react";
import Button from "@/components/button";
import HighlightCode from "@/components/highlight-code";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes, scrollIntoView } from "@/utils/html-helper";
import isDarkAtom from "@/views/common/is-dark-atom";
import useLang from "@/views/common/use-lang";

export interface MessageContentCodeProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
}

const SHORT = 10;
/** Longer code isn't coloured, because thousands of coloured words block the page. */
const LONGEST_COLOURED = 20_000;

const isLong = (code: string): boolean => code.split("\n", SHORT + 1).length > SHORT;

/** Source code. Long code is collapsed at first. */
function MessageContentCode({ message, className, ...rest }: MessageContentCodeProps) {
  const [lang] = useLang();
  const isDark = useAtomValue(isDarkAtom);
  const [isExpanded, setExpanded] = useState(false);
  const wasExpanded = useRef(false);
  const begin = useRef<HTMLElement>(null);
  // Scroll to the beginning of the code. The list keeps its distance from the newest message, so
  // expanding would show the end.
  useLayoutEffect(() => {
    if (wasExpanded.current !== isExpanded) scrollIntoView(begin.current);
    wasExpanded.current = isExpanded;
  }, [isExpanded]);
  const { codeContent } = message;
  if (!codeContent) return null;
  const { name, lang: language, code = "" } = codeContent;
  const hasFooter = isLong(code);
  const isCollapsed = hasFooter && !isExpanded;
  return (
    <div
      {...rest}
      className={classes("app-message-content-code", className, { "is-collapsed": isCollapsed })}
    >
      {name && <span className="title">{name}</span>}
      {/* The handler of this link copies the following element. */}
      <Button
        ref={begin}
        className="app-link small hint--bottom-left"
        url=""
        icon="content-copy"
        data-url={`!copyCode/${encodeURIComponent(language ?? "")}`}
        data-hint={lang.string("common.copyCode")}
      />
      <HighlightCode
        code={code}
        lang={code.length > LONGEST_COLOURED ? "text" : language}
        decodeEmojiMessage
        isDark={isDark}
        fadeBottom={isCollapsed}
      />
      {hasFooter && (
        <Button
          className="footer plain small"
          icon={isExpanded ? "chevron-double-up" : "chevron-double-down"}
          title={lang.string(
            isExpanded ? "chat.message.clickToCollapse" : "chat.message.clickToExpand",
          )}
          onClick={() => setExpanded(!isExpanded)}
        />
      )}
    </div>
  );
}

export default memo(MessageContentCode);
