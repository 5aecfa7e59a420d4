import { memo } from "react";
import replaceable from "@/components/replaceable";
import { chathistoryAPI } from "@/core/chathistory-api";
import { classes } from "@/utils/html-helper";
import useRenderFilter from "@/views/chats/use-render-filter";
import MessageContentRich, { type MessageContentProps } from "./message-content-rich";

function MessageContentText({ message, className, ...rest }: MessageContentProps) {
  useRenderFilter();
  // Render first, because that determines `isBlockContent`.
  chathistoryAPI.renderChatMessageContent(message);
  return (
    <MessageContentRich
      {...rest}
      message={message}
      className={classes("app-message-content-text content markdown-content", className, {
        "is-content-block": message.isBlockContent,
        "is-plain-text": message.isShownAsWritten,
      })}
    />
  );
}

export default replaceable("views/chats/MessageContentText", memo(MessageContentText));
