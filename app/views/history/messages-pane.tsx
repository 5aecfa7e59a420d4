import type { Ref } from "react";
import ScrollList, { type ScrollListHandle } from "@/components/scroll-list";
import type { ChatMessage } from "@/core/im/chat-message";
import { findList } from "@/views/chats/chat-messages/reading-place";
import MessageList, { type MessageListProps } from "@/views/chats/message-list";
import { leadTabToMessages } from "@/views/chats/message-list/message-keys";
import useStoredMessages from "./use-stored-messages";
import "./messages-pane.css";

export interface MessagesPaneProps
  extends Pick<MessageListProps, "listItemProps" | "header" | "footer" | "onClick"> {
  cgid: string;
  messages: readonly ChatMessage[];
  className?: string;
  /** Start at the newest message. */
  stickyToBottom?: boolean;
  ref?: Ref<ScrollListHandle>;
}

function followTab(flow: HTMLElement | null): (() => void) | undefined {
  const list = findList(flow);
  return flow && list ? leadTabToMessages(flow, list) : undefined;
}

/** Read-only list of messages. */
export default function MessagesPane({
  cgid,
  messages,
  className = "use-font-size-13",
  stickyToBottom = false,
  ref,
  ...rest
}: MessagesPaneProps) {
  const shown = useStoredMessages(messages);
  return (
    <ScrollList ref={ref} className="app-history-messages" stickyToBottom={stickyToBottom}>
      <MessageList
        {...rest}
        listRef={followTab}
        cgid={cgid}
        className={`user-selectable ${className}`}
        messagesOrIndexes={shown}
        bubbleContextMenu
      />
    </ScrollList>
  );
}
