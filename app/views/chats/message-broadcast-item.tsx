import { memo } from "react";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import MessageContentRich, {
  type MessageContentProps,
} from "./message-content/message-content-rich";
import MessageRibbon from "./message-ribbon";
import useChatMessageUnread from "./use-chat/use-chat-message-unread";

const BELL = { icon: "bell-outline", size: 24, className: "-rounded-full" };

/** Event in a chat, for example that a member has joined. */
function MessageBroadcast({ message, className, contentConverter, ...rest }: MessageContentProps) {
  const [, isLastRead] = useChatMessageUnread(message.cgid, message.index);
  return (
    <MessageRibbon
      {...rest}
      className={classes("app-message-broadcast center-content", className, {
        "is-last-read": isLastRead,
      })}
      avatar={BELL}
      date={message.date}
    >
      <MessageContentRich message={message} contentConverter={contentConverter} />
    </MessageRibbon>
  );
}

export default replaceable("views/chats/MessageBroadcast", memo(MessageBroadcast));
