import { useCallback, useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Chat } from "@/core/im/chat";

/**
 * Returns a value that is derived from a chat. The component only renders again when this value
 * changes.
 */
export default function useChatFact<Fact extends string | number | boolean | null>(
  gid: string,
  read: (chat: Chat | undefined) => Fact,
): Fact {
  const subscribe = useCallback(
    (listener: () => void) => {
      const id = chathistoryAPI.chatsStore.subscribe(gid, listener);
      return () => {
        chathistoryAPI.chatsStore.unsubscribe(id);
      };
    },
    [gid],
  );
  return useSyncExternalStore(subscribe, () => read(chathistoryAPI.chatsStore.peekCacheItem(gid)));
}
