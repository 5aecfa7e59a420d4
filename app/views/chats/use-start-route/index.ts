import { useEffect, useReducer } from "react";
import { type Chat, createOne2OneChatGid } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUserID } from "@/core/profile";
import Routes from "@/views/common/routes";

/** Returns the gid if the chat can be opened. One-to-one chats are created when they are opened. */
function findGid(named: string): string | undefined {
  if (chatsStore.hasCacheItem(named)) return named;
  const pair = /^\d+&\d+$/.test(named) ? named.split("&").map(Number) : [];
  const [first = 0, second = 0] = pair;
  // The ids in a link may be in reverse order.
  return pair.includes(getCurrentUserID() ?? 0) ? createOne2OneChatGid(first, second) : undefined;
}

function findChatToStart(): string | undefined {
  const unread = chatsStore.getLastChatWithUnreadMessages();
  if (unread) return unread.gid;
  const recents = chatsStore.getRecentChats({ maxRecentTime: 0 });
  // Chats that were never opened only have the time of their last message.
  const openedAt = (chat: Chat): number => chat.$get("lastAccessTime") ?? 0;
  const [latest] = recents.sort(
    (a, b) => openedAt(b) - openedAt(a) || b.lastAccessTime - a.lastAccessTime,
  );
  return latest?.gid;
}

/**
 * Returns the route to open if the current one contains no existing chat. The open chat must be in
 * the route, otherwise its new messages count as unread while the user reads them.
 *
 * @param named chat in the route
 * @param opened chat on the page
 */
export default function useStartRoute(
  named: string | undefined,
  opened: string | null | undefined,
  menuType: string,
): string | undefined {
  const [, look] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const id = chatsStore.subscribeChatsReadyEvent(look);
    return () => {
      chatsStore.unsubscribeChatsReadyEvent(id);
    };
  }, []);
  if (!chatsStore.isReady) return undefined;
  const gid = opened && findGid(opened);
  if (gid) return gid === named ? undefined : Routes.chats.chat.id(gid, menuType);
  const start = findChatToStart();
  return start && Routes.chats.recents.id(start);
}
