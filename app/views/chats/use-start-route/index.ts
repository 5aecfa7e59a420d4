import { useEffect, useReducer } from "react";
import { createOne2OneChatGid } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { isFatal } from "@/core/im/drawn-chats";
import { getCurrentUserID } from "@/core/profile";
import Routes from "@/views/common/routes";

/** The gid of a chat that can be opened. One with a colleague is made as soon as somebody opens it. */
function findGid(named: string): string | undefined {
  if (chatsStore.hasCacheItem(named)) return named;
  const pair = /^\d+&\d+$/.test(named) ? named.split("&").map(Number) : [];
  const [first = 0, second = 0] = pair;
  // A link may name the two the other way round.
  return pair.includes(getCurrentUserID() ?? 0) ? createOne2OneChatGid(first, second) : undefined;
}

function findChatToStart(): string | undefined {
  const unread = chatsStore.getLastChatWithUnreadMessages();
  if (unread && !isFatal(unread.gid)) return unread.gid;
  const recents = chatsStore
    .getRecentChats({ maxRecentTime: 0 })
    .filter(({ gid }) => !isFatal(gid));
  return recents.reduce<(typeof recents)[number] | undefined>(
    (latest, chat) => (latest && latest.lastAccessTime >= chat.lastAccessTime ? latest : chat),
    undefined,
  )?.gid;
}

/**
 * Where to go from a route that names no chat, or one that isn't there. The chat that is open has to
 * stand in the route: elsewhere its new messages count as unread while somebody reads them.
 *
 * @param named the chat in the route
 * @param opened the chat on the page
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
