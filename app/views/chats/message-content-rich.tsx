import { type HTMLAttributes, memo } from "react";
import type { ChatMessage } from "@/core/im/chat-message";
import { renderChatMessageContent } from "@/core/im/chat-message-helper";
import type { MessageFilter } from "@/core/im/message-texts";
import { CONTENT_MARK } from "@/core/ui/url";
import { sanitizeHTML } from "@/utils/sanitize-html";

export interface MessageContentProps extends HTMLAttributes<HTMLElement> {
  message: ChatMessage;
  /** Changes the text's HTML at each drawing, for example to mark what was searched for. */
  contentConverter?: MessageFilter | null | undefined;
}

/** What a message says, as rich text. */
function MessageContentRich({
  message,
  className = "content markdown-content",
  contentConverter,
  ...rest
}: MessageContentProps) {
  const html = renderChatMessageContent(message, contentConverter);
  return (
    <div
      {...rest}
      {...CONTENT_MARK}
      className={className}
      dangerouslySetInnerHTML={{ __html: sanitizeHTML(html) }}
    />
  );
}

export default memo(MessageContentRich);
