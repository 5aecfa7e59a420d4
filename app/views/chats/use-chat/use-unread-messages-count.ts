import { useEffect, useState } from "react";
import { events } from "@/core/events";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatsStore } from "@/core/im/chats-store";
import { onSwapUser } from "@/core/profile";

/**
 * Returns the number of unread messages in all chats that aren't muted. 0 until the chats are
 * loaded.
 */
export default function useUnreadMessagesCount(): number {
  const [count, setCount] = useState(() => chatsStore.getUnreadMessageCount());
  useEffect(() => {
    setCount(chatsStore.getUnreadMessageCount());
    const subscription = subscribeUnreadMessagesChange(setCount);
    const swap = onSwapUser((_, isOther) => {
      if (isOther) setCount(0);
    });
    return () => {
      subscription.unsubscribe();
      events.off(swap);
    };
  }, []);
  return count;
}
