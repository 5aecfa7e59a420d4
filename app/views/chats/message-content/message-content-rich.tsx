import { type HTMLAttributes, memo, useLayoutEffect, useRef } from "react";
import { showPicturesIn } from "@/components/guarded-picture";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import type { MessageFilter } from "@/core/im/chat-message-helper";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes } from "@/utils/html-helper";
import { FROM_THE_RIGHT } from "@/utils/limit-markup";
import { sanitizeHTML } from "@/utils/sanitize-html";
import useRenderFilter from "@/views/chats/use-render-filter";
import useLang from "@/views/common/use-lang";
import RestButton from "./rest-button";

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

/** Whether only the beginning is drawn at first. Most such texts are higher than the limit. */
const isHigh = (text: string): boolean =>
  text.length > 100_000 || text.split("\n", 1001).length > 1000;

const HAN = /\p{Script=Han}/u;

function MessageContentRich({
  message,
  className = "content markdown-content",
  contentConverter,
  ...rest
}: MessageContentProps) {
  // The text of "@all" is translated.
  useLang();
  useRenderFilter();
  const html = chathistoryAPI.renderChatMessageContent(message, contentConverter);
  const { content = "", isShownAsWritten } = message;
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (element.current ? showPicturesIn(element.current) : undefined), [html]);
  const isLong = mayBeHigh(content);
  return (
    <>
      <div
        {...rest}
        ref={element}
        {...CONTENT_MARK}
        className={classes(className, {
          "is-long": isLong,
          "is-without-han": !HAN.test(content),
          "is-left-to-right": !FROM_THE_RIGHT.test(content),
        })}
        dangerouslySetInnerHTML={{ __html: sanitizeHTML(html) }}
      />
      {isLong && <RestButton content={element} isHigh={isShownAsWritten && isHigh(content)} />}
    </>
  );
}

export default memo(MessageContentRich);
