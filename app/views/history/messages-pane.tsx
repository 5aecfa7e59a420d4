import { type ReactNode, type Ref, useEffect, useRef } from "react";
import ScrollList, { type ScrollListHandle } from "@/components/scroll-list";
import type { ChatMessage } from "@/core/im/chat-message";
import MessageList, { type MessageListProps } from "@/views/chats/message-list";
import { leadTabToMessages } from "@/views/chats/message-list/message-keys";
import useStoredMessages from "./use-stored-messages";

export interface MessagesPaneProps
  extends Pick<MessageListProps, "listItemProps" | "header" | "footer"> {
  cgid: string;
  messages: readonly ChatMessage[];
  className?: string;
  /** Begins at the newest message. */
  stickyToBottom?: boolean;
  /** Shown above the messages without scrolling. */
  customView?: ReactNode;
  listRef?: Ref<HTMLDivElement>;
}

/** Some messages of a chat, to be read. */
export default function MessagesPane({
  cgid,
  messages,
  className = "use-font-size-13",
  stickyToBottom = false,
  customView,
  listRef,
  ...rest
}: MessagesPaneProps) {
  const shown = useStoredMessages(messages);
  const scroller = useRef<ScrollListHandle>(null);
  useEffect(() => {
    const list = scroller.current?.listElement;
    const flow = list?.querySelector(".app-message-list");
    return list && flow ? leadTabToMessages(flow, list) : undefined;
  }, []);
  return (
    <ScrollList
      ref={scroller}
      className="app-history-messages"
      stickyToBottom={stickyToBottom}
      customView={customView}
    >
      <MessageList
        {...rest}
        {...(listRef && { listRef })}
        cgid={cgid}
        className={`user-selectable ${className}`}
        messagesOrIndexes={shown}
        bubbleContextMenu
      />
    </ScrollList>
  );
}
