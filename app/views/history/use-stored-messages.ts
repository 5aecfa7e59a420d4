import { useEffect, useRef, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";

/**
 * Returns the current records of messages, so that recalled ones are hidden. Messages that aren't
 * shown any more are removed from the cache.
 */
export default function useStoredMessages(
  messages: readonly ChatMessage[],
): readonly ChatMessage[] {
  const [, setNotice] = useState(0);
  const shown = useRef<readonly number[]>([]);
  useEffect(() => {
    const { chatMessagesStore } = chathistoryAPI;
    const ids = messages.map(({ id }) => id);
    const subscription = chatMessagesStore.subscribe(ids, () => setNotice((count) => count + 1));
    chatMessagesStore.forgetUnused(shown.current);
    shown.current = ids;
    return () => {
      chatMessagesStore.unsubscribe(subscription);
    };
  }, [messages]);
  useEffect(() => () => chathistoryAPI.chatMessagesStore.forgetUnused(shown.current), []);
  return messages.map(
    (message) => chathistoryAPI.chatMessagesStore.peekCacheItem(message.id) ?? message,
  );
}
