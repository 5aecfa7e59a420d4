/*
 * Draws a quoted message and, above it, the message that this one quotes in turn, by rendering
 * itself again with one level less. Each nested quote gets the ids around it, which ends the
 * recursion when messages quote each other. The record comes from a hook that loads the message
 * and also listens to the message store, so a change there redraws the quote. When the levels are
 * used up, a button takes the place of the deeper quotes until the user expands them.
 */
import { type HTMLAttributes, memo, useCallback, useState, useSyncExternalStore } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useMemberName from "@/views/common/use-member/use-member-name";
import useToday from "@/views/common/use-today";
import MessageContent from "./message-content";
import type { MessageContentProps } from "./message-content/message-content-rich";
import { findForeignSender } from "./message-header/sender";
import useChatMessageSafe from "./use-chat/use-chat-message-safe";

export interface MessageRepliedProps extends HTMLAttributes<HTMLDivElement> {
  /** Id of the quoted message. */
  replyTo: number;
  cgid: string;
  contentConverter?: MessageContentProps["contentConverter"];
  /** Number of nested quotes that are expanded. True for all, false for none. */
  maxReplyLevel?: number | boolean;
  /** Ids of the surrounding messages, to stop at messages that quote each other. */
  chain?: readonly number[];
}

const SMALL_PICTURE = { maxWidth: 200, maxHeight: 150 };
const NO_CHAIN: readonly number[] = [];

/**
 * Hooks must run on every render, so the name hook is also called for a foreign sender, with 0 as
 * a placeholder id. Its result is then ignored in favour of the foreign name.
 */
export function SenderName({ message }: { message: ChatMessage }) {
  const foreign = findForeignSender(message);
  const name = useMemberName(foreign ? 0 : Number(message.senderId));
  return <strong>{foreign ? foreign.name : name}</strong>;
}

/** Returns the current record of a message, so that a recalled text doesn't stay readable. */
function useQuotedMessage(id: number, cgid: string): ChatMessage | null | undefined {
  const [loaded] = useChatMessageSafe(id, cgid);
  // The callback keeps its identity as long as the id stays the same. With a new function on each
  // render, React would unsubscribe and subscribe again every time.
  const subscribe = useCallback(
    (listener: () => void) => {
      const subscription = chathistoryAPI.chatMessagesStore.subscribe(id, listener);
      return () => {
        chathistoryAPI.chatMessagesStore.unsubscribe(subscription);
      };
    },
    [id],
  );
  const stored = useSyncExternalStore(subscribe, () =>
    chathistoryAPI.chatMessagesStore.peekCacheItem(id),
  );
  // The record in the store wins, because it is the one that the subscription follows. The loaded
  // one only fills in while the store's cache has no such message.
  return stored ?? loaded;
}

/** Quoted message, including the messages that it quotes. */
function MessageReplied({
  replyTo,
  cgid,
  contentConverter,
  className,
  maxReplyLevel = 2,
  chain = NO_CHAIN,
  ...rest
}: MessageRepliedProps) {
  const [lang] = useLang();
  useToday();
  const [isExpanded, setExpanded] = useState(false);
  const message = useQuotedMessage(replyTo, cgid);
  // Stays below the hooks, because their number and order must not change between a render without
  // the message and one with it.
  if (!message) return null;
  const around = [...chain, replyTo];
  const next = message.retracted ? undefined : message.replyTo;
  // If 5 quotes 7 and 7 quotes 5, the quote of 5 has around = [5] and shows 7. There, around is
  // [5, 7], which includes 5, so the nesting ends. A level of 0 still counts as having a next
  // quote, as the expand button depends on it.
  const hasNext = next !== undefined && maxReplyLevel !== false && !around.includes(next);
  // With the default of 2, the nested quotes get 1 and then 0, so three quotes are visible and the
  // third one has the button. A click there passes true down, which opens all deeper levels at
  // once.
  const isClosed = maxReplyLevel === 0 && !isExpanded;
  const expand = { onClick: () => setExpanded(true) };
  return (
    <div {...rest} className={classes("app-message-replied", className)}>
      {hasNext && isClosed && (
        <a className="app-message-replied-expand-btn" {...expand} {...pressable(expand, "button")}>
          <Icon name="unfold-more-horizontal" />
          {lang.string("chat.message.expandAllReplies")}
        </a>
      )}
      {hasNext && !isClosed && (
        <MemoisedReplied
          replyTo={next}
          cgid={cgid}
          contentConverter={contentConverter}
          maxReplyLevel={isExpanded || maxReplyLevel === true ? true : Number(maxReplyLevel) - 1}
          chain={around}
        />
      )}
      <a className="app-message-replied-source" href={`krt://showChatMessage/${cgid}/${replyTo}`}>
        <SenderName message={message} /> {lang.getShortTextOfDate(message.sendTime)}
        <Icon name="download" />
      </a>
      <MessageContent
        message={message}
        contentConverter={contentConverter}
        imgHolderProps={message.isImageContent ? SMALL_PICTURE : undefined}
      />
    </div>
  );
}

const MemoisedReplied = memo(MessageReplied);
export default MemoisedReplied;
