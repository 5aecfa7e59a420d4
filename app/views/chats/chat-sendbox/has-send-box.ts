import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser } from "@/core/profile";

/** Whether the user can write in a chat: elsewhere nothing takes what a click puts into its send box. */
export function hasSendBox(gid: string): boolean {
  const chat = chatsStore.peekCacheItem(gid);
  const user = getCurrentUser();
  return Boolean(chat && user && !chat.isReadonly(user));
}
