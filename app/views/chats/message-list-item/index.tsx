import type { HTMLAttributes } from "react";
import replaceable from "@/components/replaceable";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes } from "@/utils/html-helper";
import "./messages.css";
import MessageBroadcast from "@/views/chats/message-broadcast-item";
import MessageBubbleItem, { type MessageBubbleProps } from "@/views/chats/message-bubble-item";
import MessageDivider from "@/views/chats/message-divider-item";
import MessageRetractedItem from "@/views/chats/message-retracted-item";
import { needsDivider } from "./flow";

export interface MessageListItemProps extends MessageBubbleProps, HTMLAttributes<HTMLDivElement> {
  message: ChatMessage | null | undefined;
  /** The previous message in the list. */
  prevMessage?: ChatMessage | null | undefined;
  showDateDivider?: boolean | "auto";
  showReplied?: boolean;
  unread?: boolean;
}

/** Removes properties that only apply to bubbles, for messages that are shown as a line. */
function lineProps({
  hideHeader: _hideHeader,
  avatarSize: _avatarSize,
  headDateFormat: _headDateFormat,
  hideActions: _hideActions,
  ignoreStatus: _ignoreStatus,
  selection: _selection,
  chosen: _chosen,
  onClickMultiSelection: _onClickMultiSelection,
  ...line
}: MessageBubbleProps & HTMLAttributes<HTMLDivElement>) {
  return line;
}

/** Message as a bubble or as a line, with a date divider if a new day begins. */
function MessageListItem({
  message,
  prevMessage,
  className,
  showDateDivider = "auto",
  showReplied = true,
  unread = false,
  ...rest
}: MessageListItemProps) {
  if (!message || message.localDeleted) return null;
  const hasDivider =
    showDateDivider === "auto" ? needsDivider(message, prevMessage) : showDateDivider;
  const { contentType, type, senderId, isNotification } = message;
  const itemClass = classes(
    className,
    `app-message-item app-message-type-${type} is-content-type-${contentType}`,
    {
      "is-send-by-me": !isNotification && chathistoryAPI.isCurrentUser(Number(senderId)),
      "is-unread": unread,
    },
  );
  const Line = message.retracted
    ? MessageRetractedItem
    : message.isBroadcast
      ? MessageBroadcast
      : null;
  return (
    <>
      {hasDivider && <MessageDivider className="app-message-item" date={message.date} />}
      {Line ? (
        <Line {...lineProps(rest)} className={itemClass} message={message} />
      ) : (
        <MessageBubbleItem
          {...rest}
          className={itemClass}
          message={message}
          prevMessage={prevMessage}
          showedDivider={hasDivider}
          showReplied={showReplied}
        />
      )}
    </>
  );
}

export default replaceable("views/chats/MessageListItem", MessageListItem);
