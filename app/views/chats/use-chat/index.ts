import { useLayoutEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Chat } from "@/core/im/chat";

/** A new list with every notice: the record in it may still be the same one, changed in place. */
export type ChatHolder = readonly [chat: Chat | null | undefined];

const peek = (gid: string): ChatHolder => [chathistoryAPI.chatsStore.peekCacheItem(gid)];

export default function useChat(gid: string): ChatHolder {
  const [held, setHeld] = useState(() => ({ gid, holder: peek(gid) }));
  useLayoutEffect(() => {
    const { chatsStore } = chathistoryAPI;
    // A colleague whom nobody has written to yet gets a chat here, which drawing must not do.
    const chat = chatsStore.getChat(gid);
    setHeld((last) =>
      last.gid === gid && last.holder[0] === chat ? last : { gid, holder: [chat] },
    );
    const id = chatsStore.subscribe(gid, () => setHeld({ gid, holder: peek(gid) }));
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, [gid]);
  return held.gid === gid ? held.holder : peek(gid);
}
