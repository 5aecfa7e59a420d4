import { useEffect, useState } from "react";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatsStore } from "@/core/im/chats-store";

/** How many messages wait in all chats that count; 0 until the chats are there. */
export default function useUnreadMessagesCount(): number {
  const [count, setCount] = useState(() => chatsStore.getUnreadMessageCount());
  useEffect(() => {
    setCount(chatsStore.getUnreadMessageCount());
    const subscription = subscribeUnreadMessagesChange(setCount);
    return () => subscription.unsubscribe();
  }, []);
  return count;
}
