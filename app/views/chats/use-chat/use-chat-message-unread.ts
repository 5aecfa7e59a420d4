import type { Chat } from "@/core/im/chat";
import useChatFact from "./use-chat-fact";

const UNREAD = 1;
const LAST_READ = 2;
const PINNED = 4;

function readMarks(chat: Chat | undefined, index: number, id: number): number {
  if (!chat) return 0;
  // What comes while somebody reads further up counts as read, but nobody has seen it.
  const lastSeen = chat.seenMessageIndex ?? chat.lastReadMessageIndex;
  const isLastRead = lastSeen === index && chat.lastMessageIndex !== index;
  return (
    (chat.isUnreadMessage(index) ? UNREAD : 0) |
    (isLastRead ? LAST_READ : 0) |
    (id && chat.isPinnedMessage(id) ? PINNED : 0)
  );
}

/**
 * All that a chat knows about one of its messages, with one subscription: each change of the chat asks
 * for every message that is drawn.
 */
export function useChatMessageMarks(
  cgid: string,
  index: number,
  id: number,
): readonly [isUnread: boolean, isLastRead: boolean, isPinned: boolean] {
  const marks = useChatFact(cgid, (chat) => readMarks(chat, index, id));
  return [(marks & UNREAD) !== 0, (marks & LAST_READ) !== 0, (marks & PINNED) !== 0];
}

/** Whether a message is unread, and whether it is the last read one with newer ones behind it. */
export default function useChatMessageUnread(
  cgid: string,
  index: number,
): readonly [isUnread: boolean, isLastRead: boolean] {
  const [isUnread, isLastRead] = useChatMessageMarks(cgid, index, 0);
  return [isUnread, isLastRead];
}
