import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser } from "@/core/profile";

/** Returns whether the user can write in a chat and therefore sees a send box. */
export function hasSendBox(gid: string): boolean {
  const chat = chatsStore.peekCacheItem(gid);
  const user = getCurrentUser();
  return Boolean(chat && user && !chat.isReadonly(user));
}
