import { useEffect, useRef } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";

/**
 * Returns the current records of messages, so that recalled ones are hidden. Messages that aren't
 * shown any more are removed from the cache.
 */
export default function useStoredMessages(
  messages: readonly ChatMessage[],
): readonly ChatMessage[] {
  const { forceUpdate } = useForceUpdate();
  const shown = useRef<readonly number[]>([]);
  const { chatMessagesStore } = chathistoryAPI;
  const { changeCount } = chatMessagesStore;
  useEffect(() => {
    const ids = messages.map(({ id }) => id);
    const subscription = chatMessagesStore.subscribe(ids, forceUpdate);
    if (chatMessagesStore.changeCount !== changeCount) forceUpdate();
    chatMessagesStore.forgetUnused(shown.current);
    shown.current = ids;
    return () => {
      chatMessagesStore.unsubscribe(subscription);
    };
  }, [messages, forceUpdate]);
  useEffect(() => () => chathistoryAPI.chatMessagesStore.forgetUnused(shown.current), []);
  return messages.map((message) => chatMessagesStore.peekCacheItem(message.id) ?? message);
}
