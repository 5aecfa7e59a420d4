import { memo } from "react";
import ErrorBoundary from "@/components/error-boundary";
import type { ChatMessage } from "@/core/im/chat-message";
import MessageListItem, { type MessageListItemProps } from "./message-list-item";
import useChatMessagesByIndice from "./use-chat-messages-by-indice";

export interface ChatMessageListItemProps
  extends Omit<MessageListItemProps, "message" | "prevMessage"> {
  cgid: string;
  messageIndex: number;
  /** 0 for none. */
  prevMessageIndex?: number;
}

/** Sending changes the record in place, so that what is drawn from it has to be told. */
function stateOf({ isSending, isSendFailed }: ChatMessage): string | undefined {
  if (isSending) return "sending";
  return isSendFailed ? "failed" : undefined;
}

function LoadedMessage({
  cgid,
  messageIndex,
  prevMessageIndex = 0,
  ...rest
}: ChatMessageListItemProps) {
  const indexes = prevMessageIndex ? [messageIndex, prevMessageIndex] : [messageIndex];
  const [message, prevMessage] = useChatMessagesByIndice(indexes, cgid);
  if (!message) return null;
  return (
    <MessageListItem
      {...rest}
      {...{ "data-state": stateOf(message) }}
      id={`message-${message.id}`}
      message={message}
      prevMessage={prevMessage}
      showReplied
    />
  );
}

/** A message by its place in the chat. Nothing until it is loaded; one that can't be drawn fails alone. */
const ChatMessageListItem = (props: ChatMessageListItemProps) => (
  <ErrorBoundary>
    <LoadedMessage {...props} />
  </ErrorBoundary>
);

export default memo(ChatMessageListItem);
