import type { Chat } from "@/core/im/chat";
import useChatFact from "./use-chat-fact";

const UNREAD = 1;
const LAST_READ = 2;

function readMarks(chat: Chat | undefined, index: number): number {
  if (!chat) return 0;
  const isLastRead = chat.lastReadMessageIndex === index && chat.lastMessageIndex !== index;
  return (chat.isUnreadMessage(index) ? UNREAD : 0) | (isLastRead ? LAST_READ : 0);
}

/** Whether a message is unread, and whether it is the last read one with newer ones behind it. */
export default function useChatMessageUnread(
  cgid: string,
  index: number,
): readonly [isUnread: boolean, isLastRead: boolean] {
  const marks = useChatFact(cgid, (chat) => readMarks(chat, index));
  return [(marks & UNREAD) !== 0, (marks & LAST_READ) !== 0];
}
