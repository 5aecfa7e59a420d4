import { useEffect, useState } from "react";
import { events } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore, type KeyBy } from "@/core/im/chat-messages-store";
import { onUserReconnect } from "@/core/profile";

/** Null while the message is being looked for, nothing when it is nowhere. */
export type MessageHolder = readonly [message: ChatMessage | null | undefined];

function peek(key: number, cgid: string, keyBy: KeyBy): ChatMessage | null {
  const id = keyBy === "id" ? key : chatMessagesStore.unionIdMap.get(`${cgid}@${key}`);
  return (id !== undefined && chatMessagesStore.peekCacheItem(id)) || null;
}

/** One message wherever it is: in memory, on the disk or at the server. */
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
    let isWanted = true;
    const take = (message: ChatMessage | null | undefined): void => {
      if (isWanted) setHeld({ name, holder: [message ?? undefined] });
    };
    chatMessagesStore.asyncGetMessage(cgid, key, keyBy).then(take, (error: unknown) => {
      console.warn("A message can't be looked up.", error);
      take(undefined);
    });
    return () => {
      isWanted = false;
    };
  }, [isMissing, name, key, cgid, keyBy]);
  const isNowhere = shown.holder[0] === undefined;
  useEffect(() => {
    if (!isNowhere) return undefined;
    // Perhaps only the server could not be asked.
    const id = onUserReconnect(() => setHeld({ name, holder: [null] }));
    return () => {
      events.off(id);
    };
  }, [isNowhere, name]);
  return shown.holder;
}
