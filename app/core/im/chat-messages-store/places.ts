/**
 * Pages of a chat are requested by the places of their messages. Usually, these are the ids. The bot
 * chat also contains notifications that the server doesn't count, and whose ids don't follow those
 * of the messages. There, the places are consecutive numbers in the order of the indexes.
 */
import { getLocalNotificationIndexes } from "@/core/im/chat-message/local-notifications";
import { chatsStore } from "@/core/im/chats-store";
import { isLocalID } from "@/utils/local-id";

/** Returns all indexes of the bot chat in ascending order, or undefined for other chats. */
export function listBotIndexes(
  cgid: string,
  identify: string | undefined,
): readonly number[] | undefined {
  const chat = chatsStore.peekCacheItem(cgid);
  if (!chat?.isBot || !identify) return undefined;
  const length = Math.floor(chat.lastMessageIndex);
  const messages = Array.from({ length }, (_, place) => place + 1);
  return [...messages, ...getLocalNotificationIndexes(identify)].sort((a, b) => a - b);
}

/** Returns the place of the newest message, or 0 if there is none on the server. */
export function findNewestPlace(cgid: string, identify: string | undefined): number {
  const indexes = listBotIndexes(cgid, identify);
  if (indexes) return indexes.length;
  const { id = 0 } = chatsStore.peekCacheItem(cgid)?.lastMessageInfo ?? {};
  return isLocalID(id) ? 0 : id;
}

/** Returns consecutive places, beginning with the given one. */
export function listPlaces(
  total: number,
  from: number,
  { reverse, limit }: { readonly reverse: boolean; readonly limit: number },
): readonly number[] {
  const first = reverse ? Math.min(from, total) : Math.max(from, 1);
  const places = Array.from({ length: limit }, (_, step) => first + (reverse ? -step : step));
  return places.filter((place) => place >= 1 && place <= total);
}
