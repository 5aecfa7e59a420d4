import { useEffect, useMemo, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";

/** Messages of a chat in the order of the indexes, with gaps for those that aren't loaded yet. */
export default function useChatMessagesByIndice(
  indexes: readonly number[],
  cgid: string,
): readonly (ChatMessage | undefined)[] {
  const { chatMessagesStore } = chathistoryAPI;
  const name = indexes.join(",");
  const [notice, setNotice] = useState(0);
  useEffect(() => {
    const wanted = name.split(",").map(Number);
    const id = chatMessagesStore.subscribeByIndices(wanted, cgid, () =>
      setNotice((count) => count + 1),
    );
    return () => {
      chatMessagesStore.unsubscribe(id);
    };
  }, [name, cgid]);
  // The name stands for the list, and each notice asks again.
  return useMemo(() => chatMessagesStore.getMessages(indexes, cgid, "index"), [name, cgid, notice]);
}
