import { memo } from "react";
import ErrorBoundary from "@/components/error-boundary";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import MessageListItem, { type MessageListItemProps } from "./message-list-item";
import useChatMessagesByIndice from "./use-chat/use-chat-messages-by-indice";

export interface ChatMessageListItemProps
  extends Omit<MessageListItemProps, "message" | "prevMessage"> {
  cgid: string;
  messageIndex: number;
  /** 0 if there is no previous message. */
  prevMessageIndex?: number;
}

/**
 * Returns the sending state as a property, because the record is changed in place and memoized
 * components wouldn't notice.
 */
function stateOf({ isSending, isSendFailed }: ChatMessage): string | undefined {
  if (isSending) return "sending";
  return isSendFailed ? "failed" : undefined;
}

const LONGEST_GAP = 50;

/**
 * Finds the message before an index that is still empty. The server has assigned that index to one
 * of the user's own messages, but its reply arrives after somebody else's message.
 */
function findBefore(cgid: string, messageIndex: number, empty: number): ChatMessage | null {
  const { chatMessagesStore } = chathistoryAPI;
  const step = Math.sign(empty - messageIndex);
  for (let distance = 1; distance <= LONGEST_GAP; distance++) {
    const id = chatMessagesStore.unionIdMap.get(`${cgid}@${empty + step * distance}`);
    const message = id === undefined ? null : chatMessagesStore.peekCacheItem(id);
    if (message) return message;
  }
  return null;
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
  const above =
    prevMessage ?? (prevMessageIndex ? findBefore(cgid, messageIndex, prevMessageIndex) : null);
  return (
    <MessageListItem
      {...rest}
      {...{ "data-state": stateOf(message) }}
      id={`message-${message.id}`}
      message={message}
      prevMessage={above}
      showReplied
    />
  );
}

/**
 * Loads and shows the message with an index of the chat. An error in one message doesn't affect the
 * others.
 */
const ChatMessageListItem = (props: ChatMessageListItemProps) => (
  <ErrorBoundary>
    <LoadedMessage {...props} />
  </ErrorBoundary>
);

export default memo(ChatMessageListItem);
