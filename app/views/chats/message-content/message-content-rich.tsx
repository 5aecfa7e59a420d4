import { type HTMLAttributes, memo, useLayoutEffect, useRef } from "react";
import Button from "@/components/button";
import { showPicturesIn } from "@/components/guarded-picture";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import type { MessageFilter } from "@/core/im/chat-message-helper";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes } from "@/utils/html-helper";
import { sanitizeHTML } from "@/utils/sanitize-html";
import useRenderFilter from "@/views/chats/use-render-filter";
import useLang from "@/views/common/use-lang";
import { divideLines } from "./line-blocks";
import useCut from "./use-cut";

export interface MessageContentProps extends HTMLAttributes<HTMLElement> {
  message: ChatMessage;
  /** Changes the rendered HTML, for example to highlight search results. */
  contentConverter?: MessageFilter | null | undefined;
}

const LONG = 5000;
const MANY_LINES = 100;
/** The height of such content can't be estimated from its text. */
const HTML_OR_PICTURE = /<[a-z]|!\[/i;

/** Returns whether a message may be much higher than the window. */
const mayBeHigh = (content: string): boolean =>
  content.length > LONG ||
  HTML_OR_PICTURE.test(content) ||
  content.split("\n", MANY_LINES + 1).length > MANY_LINES;

const HAN = /\p{Script=Han}/u;
/** Matches characters of right-to-left scripts such as Hebrew and Arabic. */
const FROM_THE_RIGHT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

function MessageContentRich({
  message,
  className = "content markdown-content",
  contentConverter,
  ...rest
}: MessageContentProps) {
  // The text of "@all" is translated.
  const [lang] = useLang();
  useRenderFilter();
  const rendered = chathistoryAPI.renderChatMessageContent(message, contentConverter);
  const { content = "", isShownAsWritten } = message;
  const html = isShownAsWritten ? divideLines(rendered) : rendered;
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (element.current ? showPicturesIn(element.current) : undefined), [html]);
  const isLong = mayBeHigh(content);
  const { isCut, isExpanded, toggle } = useCut(element, isLong);
  return (
    <>
      <div
        {...rest}
        ref={element}
        {...CONTENT_MARK}
        className={classes(className, {
          "is-long": isLong,
          "is-cut": isCut,
          "is-expanded": isExpanded,
          "is-without-han": !HAN.test(content),
          "is-left-to-right": !FROM_THE_RIGHT.test(content),
        })}
        dangerouslySetInnerHTML={{ __html: sanitizeHTML(html) }}
      />
      {isCut && (
        <Button
          className="plain small app-message-more"
          icon={isExpanded ? "chevron-double-up" : "chevron-double-down"}
          label={lang.string(
            isExpanded ? "chat.message.clickToCollapse" : "chat.message.clickToExpand",
          )}
          onClick={toggle}
        />
      )}
    </>
  );
}

export default memo(MessageContentRich);
