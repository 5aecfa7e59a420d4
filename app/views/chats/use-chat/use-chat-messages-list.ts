import { useCallback, useSyncExternalStore } from "react";
import {
  type ChatMessagesListItem,
  chatMessagesListStore,
} from "@/core/im/chat-messages-list-store";

/** The first call loads the newest messages, which may replace the item immediately. */
function read(cgid: string): ChatMessagesListItem {
  const item = chatMessagesListStore.getList(cgid);
  return chatMessagesListStore.peekCacheItem(cgid) ?? item;
}

export default function useChatMessagesList(cgid: string): ChatMessagesListItem {
  const subscribe = useCallback(
    (listener: () => void) => {
      const id = chatMessagesListStore.subscribe(cgid, listener);
      return () => {
        chatMessagesListStore.unsubscribe(id);
      };
    },
    [cgid],
  );
  return useSyncExternalStore(subscribe, () => read(cgid));
}
