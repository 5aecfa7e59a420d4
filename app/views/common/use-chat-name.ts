import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

const read = (gid: string): string => chathistoryAPI.chatsStore.peekCacheItem(gid)?.name ?? "";

/** Returns the name of a chat. Empty until it is known. */
export default function useChatName(gid: string): string {
  const [held, setHeld] = useState(() => ({ gid, name: read(gid) }));
  useEffect(() => {
    const { chatsStore } = chathistoryAPI;
    const update = (): void => {
      const name = read(gid);
      setHeld((last) => (last.gid === gid && last.name === name ? last : { gid, name }));
    };
    const id = chatsStore.subscribe(gid, update);
    // Requests the chat from the server if it isn't cached.
    chatsStore.getChat(gid, false, true);
    update();
    return () => {
      chatsStore.unsubscribe(id);
    };
  }, [gid]);
  return held.gid === gid ? held.name : read(gid);
}
