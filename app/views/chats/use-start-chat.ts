import { useEffect, useReducer } from "react";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUserID } from "@/core/profile";

/** A chat with a colleague is made as soon as somebody opens it. */
const canBeOpened = (gid: string): boolean =>
  chatsStore.hasCacheItem(gid) ||
  (/^\d+&\d+$/.test(gid) &&
    gid
      .split("&")
      .map(Number)
      .includes(getCurrentUserID() ?? 0));

function findChatToStart(): string | undefined {
  const unread = chatsStore.getLastChatWithUnreadMessages();
  if (unread) return unread.gid;
  const recents = chatsStore.getRecentChats({ maxRecentTime: 0 });
  return recents.reduce<(typeof recents)[number] | undefined>(
    (latest, chat) => (latest && latest.lastAccessTime >= chat.lastAccessTime ? latest : chat),
    undefined,
  )?.gid;
}

/** Where to go from a route that names no chat, or one that isn't there. */
export default function useStartChat(activeChatId: string | null | undefined): string | undefined {
  const [, look] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const id = chatsStore.subscribeChatsReadyEvent(look);
    return () => {
      chatsStore.unsubscribeChatsReadyEvent(id);
    };
  }, []);
  if (!chatsStore.isReady || (activeChatId && canBeOpened(activeChatId))) return undefined;
  return findChatToStart();
}
