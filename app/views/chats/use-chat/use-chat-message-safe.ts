import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import type { KeyBy } from "@/core/im/chat-messages-store";
import useReconnect from "@/views/common/use-reconnect";

/** Null while the message is loading, undefined if it doesn't exist. */
export type MessageHolder = readonly [message: ChatMessage | null | undefined];

function peek(key: number, cgid: string, keyBy: KeyBy): ChatMessage | null {
  const { chatMessagesStore } = chathistoryAPI;
  const id = keyBy === "id" ? key : chatMessagesStore.unionIdMap.get(`${cgid}@${key}`);
  return (id !== undefined && chatMessagesStore.peekCacheItem(id)) || null;
}

/** Returns a message from the cache, the database or the server. */
export default function useChatMessageSafe(
  key: number,
  cgid: string,
  keyBy: KeyBy = "id",
): MessageHolder {
  const name = `${keyBy} ${cgid} ${key}`;
  const read = () => ({ name, holder: [peek(key, cgid, keyBy)] as MessageHolder });
  const [held, setHeld] = useState(read);
  const shown = held.name === name ? held : read();
  if (shown !== held) setHeld(shown);
  const isMissing = shown.holder[0] === null;
  useEffect(() => {
    if (!isMissing) return undefined;
    const { chatMessagesStore } = chathistoryAPI;
    let isWanted = true;
    const take = (message: ChatMessage | null | undefined): void => {
      if (isWanted) setHeld({ name, holder: [message ?? undefined] });
    };
    chatMessagesStore.asyncGetMessage(cgid, key, keyBy).then(take, (error: unknown) => {
      console.warn("A message can't be loaded.", error);
      take(undefined);
    });
    return () => {
      isWanted = false;
    };
  }, [isMissing, name, key, cgid, keyBy]);
  useReconnect(shown.holder[0] === undefined, () => setHeld({ name, holder: [null] }));
  return shown.holder;
}
