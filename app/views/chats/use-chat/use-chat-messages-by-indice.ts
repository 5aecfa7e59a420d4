import { useEffect, useMemo, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";

/** Returns messages in the order of their indexes. Those that aren't loaded yet are undefined. */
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
  // `name` stands for the list, and `notice` triggers a new lookup.
  return useMemo(() => chatMessagesStore.getMessages(indexes, cgid, "index"), [name, cgid, notice]);
}
