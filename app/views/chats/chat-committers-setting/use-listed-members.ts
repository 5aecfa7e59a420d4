import { useEffect, useState } from "react";
import type { Chat } from "@/core/im/chat";
import { getChatMembers } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import type { Member } from "@/core/profile/member";

/**
 * Returns the members of a chat at the time of mounting. Those of large groups are requested first,
 * because the server's chat list doesn't contain them.
 */
export default function useListedMembers(
  chat: Chat,
): readonly [members: readonly Member[], isLoading: boolean] {
  const [members, setMembers] = useState(() => getChatMembers(chat));
  const [isLoading, setIsLoading] = useState(members.length === 0);
  useEffect(() => {
    if (!isLoading) return undefined;
    let isCurrent = true;
    const end = (): void => {
      if (!isCurrent) return;
      setMembers(getChatMembers(chatsStore.peekCacheItem(chat.gid) ?? chat));
      setIsLoading(false);
    };
    chatsStore.tryFetchChatMembers(chat.gid).catch(console.error).then(end);
    return () => {
      isCurrent = false;
    };
  }, [chat, isLoading]);
  return [members, isLoading];
}
