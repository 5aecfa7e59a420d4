import { use } from "react";
import type { Chat } from "@/core/im/chat";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useChatFact from "./use-chat-fact";

const UNREAD = 1;
const LAST_READ = 2;
const PINNED = 4;

function readMarks(chat: Chat | undefined, index: number, id: number): number {
  if (!chat) return 0;
  // Messages that arrive while the user reads further up are marked as read, but haven't been seen.
  const lastSeen = chat.seenMessageIndex ?? chat.lastReadMessageIndex;
  const isLastRead = lastSeen === index && chat.lastMessageIndex !== index;
  return (
    (chat.isUnreadMessage(index) ? UNREAD : 0) |
    (isLastRead ? LAST_READ : 0) |
    (id && chat.isPinnedMessage(id) ? PINNED : 0)
  );
}

/**
 * Returns all states that a chat stores for a message. Uses a single subscription, because each
 * change of the chat notifies all rendered messages. In the history window, nothing is unread.
 */
export function useChatMessageMarks(
  cgid: string,
  index: number,
  id: number,
): readonly [isUnread: boolean, isLastRead: boolean, isPinned: boolean] {
  const shown = use(HistoryWindowContext) ? PINNED : UNREAD | LAST_READ | PINNED;
  const marks = useChatFact(cgid, (chat) => readMarks(chat, index, id) & shown);
  return [(marks & UNREAD) !== 0, (marks & LAST_READ) !== 0, (marks & PINNED) !== 0];
}

/**
 * Returns whether a message is unread, and whether it is the last read one before newer messages.
 */
export default function useChatMessageUnread(
  cgid: string,
  index: number,
): readonly [isUnread: boolean, isLastRead: boolean] {
  const [isUnread, isLastRead] = useChatMessageMarks(cgid, index, 0);
  return [isUnread, isLastRead];
}
