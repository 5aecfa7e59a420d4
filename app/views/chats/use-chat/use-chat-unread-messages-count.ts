import { useEffect, useState } from "react";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatsStore } from "@/core/im/chats-store";

const read = (gid: string): number => chatsStore.peekCacheItem(gid)?.unreadMessagesCount ?? 0;

export default function useChatUnreadMessagesCount(gid: string): number {
  const [held, setHeld] = useState(() => ({ gid, count: read(gid) }));
  useEffect(() => {
    const update = (): void => {
      const known = chatsStore.peekCacheItem(gid);
      setHeld((last) => {
        const count = known?.unreadMessagesCount ?? (last.gid === gid ? last.count : 0);
        return last.gid === gid && last.count === count ? last : { gid, count };
      });
    };
    update();
    const subscription = subscribeUnreadMessagesChange(update);
    return () => subscription.unsubscribe();
  }, [gid]);
  return held.gid === gid ? held.count : read(gid);
}
