/**
 * Which chats keep their views in the page, hidden, so that going back to one shows it at once and
 * where it was scrolled to.
 */
import config from "@/config";
import { asStop, type Stop } from "@/core/events";
import { isActiveChat, onActiveChat } from "@/core/im/chat-active-state";
import { ChatCacheInfo, type ChatCacheState } from "@/core/im/chat-cache-info";
import { chatsStore } from "@/core/im/chats-store";
import { onSwapUser } from "@/core/profile";
import { convertTimes } from "@/utils/string-helper";

/** A chat whose view is gone needs no more than this to be drawn again at once. */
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
 * The chats whose views stay, in the order in which they were first opened. Views that nobody has
 * looked at for long are given up here.
 *
 * @param gid the chat on the screen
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

/** Whether a view has been unused for so long that the list would lose it. */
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

/** Answers what was kept, once. */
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
