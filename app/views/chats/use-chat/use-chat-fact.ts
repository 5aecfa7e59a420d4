import { useCallback, useSyncExternalStore } from "react";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";

/** One fact about a chat. Its caller draws again only when that fact has changed. */
export default function useChatFact<Fact extends string | number | boolean | null>(
  gid: string,
  read: (chat: Chat | undefined) => Fact,
): Fact {
  const subscribe = useCallback(
    (listener: () => void) => {
      const id = chatsStore.subscribe(gid, listener);
      return () => {
        chatsStore.unsubscribe(id);
      };
    },
    [gid],
  );
  return useSyncExternalStore(subscribe, () => read(chatsStore.peekCacheItem(gid)));
}
