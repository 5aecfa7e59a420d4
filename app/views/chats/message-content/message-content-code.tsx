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

const isLong = (code: string): boolean => code.split("\n", SHORT + 1).length > SHORT;

/** A piece of source code. A long one is opened by its last line. */
function MessageContentCode({ message, className, ...rest }: MessageContentCodeProps) {
  const [lang] = useLang();
  const isDark = useAtomValue(isDarkAtom);
  const [isExpanded, setExpanded] = useState(false);
  const wasExpanded = useRef(false);
  const begin = useRef<HTMLElement>(null);
  // A chat keeps its place by its newest end: thousands of lines would open at the last one.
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
      {/* It copies the element that follows. */}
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
        lang={language}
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
