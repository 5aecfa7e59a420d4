/**
 * Keeps the views of recently used chats in the page, so that they can be shown again immediately
 * and with the same scroll position.
 */
import config from "@/config";
import { asStop, type Stop } from "@/core/events";
import { isActiveChat, onActiveChat } from "@/core/im/chat-active-state";
import { ChatCacheInfo, type ChatCacheState } from "@/core/im/chat-cache-info";
import { chatsStore } from "@/core/im/chats-store";
import { onSwapUser } from "@/core/profile";
import { convertTimes } from "@/utils/string-helper";

/** Number of message indexes that a chat keeps after its view was removed. */
const KEPT_INDEXES = 20;

const caches = new Map<string, ChatCacheInfo>();

const getLife = (): number => convertTimes(config.ui["chat.cacheLife"]);

function touch(gid: string): void {
  if (!chatsStore.hasCacheItem(gid)) return;
  const cache = caches.get(gid);
  if (cache) cache.active();
  else caches.set(gid, new ChatCacheInfo(gid));
}

function clean(cache: ChatCacheInfo): void {
  cache.clean();
  const chat = chatsStore.peekCacheItem(cache.cgid);
  chat?.shrinkMessageIndexList(KEPT_INDEXES);
  console.collapse("Chat cache cleaned", "grayBg", chat?.name ?? cache.cgid, "grayPale");
  console.log(cache);
  console.groupEnd();
}

/**
 * Returns the chats whose views remain in the page, in the order in which they were opened. Views
 * that haven't been used for a long time are removed.
 *
 * @param gid the chat that is currently shown
 */
export function getActivatedCacheChatsGID(gid?: string | null): string[] {
  if (gid) touch(gid);
  const now = Date.now();
  const life = getLife();
  return [...caches.values()].flatMap((cache) => {
    const { cgid } = cache;
    if (isActiveChat(cgid)) return cgid;
    if (cache.isExpired(now, life)) clean(cache);
    return cache.isCleaned ? [] : cgid;
  });
}

/** Returns whether a view has expired and would be removed from the list. */
export function isChatsCacheChanged(): boolean {
  const now = Date.now();
  const life = getLife();
  for (const cache of caches.values()) {
    if (cache.isExpired(now, life) && !isActiveChat(cache.cgid)) return true;
  }
  return false;
}

export const setChatCacheState = (gid: string, state: ChatCacheState): void =>
  caches.get(gid)?.keepState(state);

/** Returns a saved value and removes it. */
export const takeOutChatCacheState = (gid: string, name: string): unknown =>
  caches.get(gid)?.takeOutState(name);

export const initChatViewCache = (): Stop =>
  asStop(
    onSwapUser((_user, isOther) => {
      if (isOther) caches.clear();
    }),
    onActiveChat(touch),
  );

/** For the developer console. */
Object.assign(globalThis, {
  $activeCaches: caches,
  $getActivatedCacheChatsGID: getActivatedCacheChatsGID,
});
