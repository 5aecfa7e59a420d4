import { useEffect, useState } from "react";
import type { Chat } from "@/core/im/chat";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { isCurrentUser } from "@/core/profile";
import { isDiffList } from "@/utils/list-helper";
import useChat from "@/views/chats/use-chat";

const NONE: ReadonlySet<number> = new Set();

/**
 * Returns whether a message is new for the reader. Messages that aren't loaded yet count as new.
 */
function isNews(gid: string, index: number): boolean {
  const id = chatMessagesStore.unionIdMap.get(`${gid}@${index}`);
  const message = id === undefined ? undefined : chatMessagesStore.peekCacheItem(id);
  return !message || !(message.deleted || isCurrentUser(Number(message.senderId)));
}

/**
 * Moves the line above the new messages. Subscribers are only notified if there is a line, because
 * that is expensive.
 */
function setSeen(chat: Chat, index: number | null): void {
  const { seenMessageIndex: last, lastMessageIndex } = chat;
  if (last === index) return;
  chat.seenMessageIndex = index;
  if (last !== null && last < lastMessageIndex) chatsStore.store(chat, { putToDatabase: false });
}

/**
 * Returns the messages of others that have arrived while the user was reading further up. At the
 * newest end, there are none and the chat is marked as read.
 *
 * @param list indexes of the messages in the list
 */
export default function useUnseenMessages(
  gid: string,
  list: readonly number[],
  isAtNewest: boolean,
): ReadonlySet<number> {
  const holder = useChat(gid);
  const [unseen, setUnseen] = useState(NONE);
  useEffect(() => {
    const [chat] = holder;
    if (!chat) return;
    if (isAtNewest) {
      setSeen(chat, null);
      setUnseen(NONE);
      if (chat.hasUnreadMessages || chat.fileSavedNoticeCount) {
        chatsStore.muteChatUnreadMessages(gid, { windowMustFocus: true, mustActive: true });
      }
      return;
    }
    const seen = chat.seenMessageIndex ?? chat.lastReadMessageIndex;
    const news = list.filter((index) => index > seen && isNews(gid, index));
    // Only show the line if somebody else has written.
    setSeen(chat, news.length > 0 ? seen : chat.lastMessageIndex);
    setUnseen((last) => (isDiffList([...last], news) ? new Set(news) : last));
  }, [gid, holder, list, isAtNewest]);
  return unseen;
}
