import { memo } from "react";
import { renderChatMessageContent } from "@/core/im/chat-message-helper";
import { classes } from "@/utils/html-helper";
import MessageContentRich, { type MessageContentProps } from "./message-content-rich";

/** As many characters may fill many windows, and nobody would get past them. */
const LONG = 5000;

function MessageContentText({ message, className, ...rest }: MessageContentProps) {
  // Whether it needs the whole width shows only once it is rendered.
  renderChatMessageContent(message);
  return (
    <MessageContentRich
      {...rest}
      message={message}
      className={classes("app-message-content-text content markdown-content", className, {
        "is-content-block": message.isBlockContent,
        "is-plain-text": message.isPlainTextContent,
        "is-long": (message.content?.length ?? 0) > LONG,
      })}
    />
  );
}

export default memo(MessageContentText);
