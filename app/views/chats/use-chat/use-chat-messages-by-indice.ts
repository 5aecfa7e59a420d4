import { useEffect, useMemo } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";

/** Returns messages in the order of their indexes. Those that aren't loaded yet are undefined. */
export default function useChatMessagesByIndice(
  indexes: readonly number[],
  cgid: string,
): readonly (ChatMessage | undefined)[] {
  const { chatMessagesStore } = chathistoryAPI;
  const name = indexes.join(",");
  const { updateSymbol, forceUpdate } = useForceUpdate();
  useEffect(() => {
    const wanted = name.split(",").map(Number);
    const id = chatMessagesStore.subscribeByIndices(wanted, cgid, forceUpdate);
    return () => {
      chatMessagesStore.unsubscribe(id);
    };
  }, [name, cgid, forceUpdate]);
  // `name` stands for the list, and `updateSymbol` triggers a new lookup.
  return useMemo(
    () => chatMessagesStore.getMessages(indexes, cgid, "index"),
    [name, cgid, updateSymbol],
  );
}
