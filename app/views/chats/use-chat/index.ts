import { useLayoutEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Chat } from "@/core/im/chat";

/** Replaced with each notification, because the record may have been changed in place. */
export type ChatHolder = readonly [chat: Chat | null | undefined];

const peek = (gid: string): ChatHolder => [chathistoryAPI.chatsStore.peekCacheItem(gid)];

export default function useChat(gid: string): ChatHolder {
  const [held, setHeld] = useState(() => ({ gid, holder: peek(gid) }));
  useLayoutEffect(() => {
    const { chatsStore } = chathistoryAPI;
    // Creates the chat with a colleague to whom nobody has written yet. This must not happen while
    // rendering.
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
