/** Messages made of what the server sends and the database holds. */
import type { RawValues } from "@/core/db/entity";
import { ChatMessage, TYPES } from "@/core/im/chat-message";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { getCurrentUserID } from "@/core/profile";
import { type QueryMessagesOptions, queryRawMessagesFromDatabase, type RowFilter } from "./rows";

export type MessageInput = ChatMessage | RawValues;

/** Where the copy of a message may be that came before. */
interface KnownMessages {
  peekCacheItem(id: number): ChatMessage | undefined;
}

const isNotificationType = (type: unknown): boolean =>
  type === TYPES.notification || type === TYPES.notify;

/** A record as a message. What a recalled one of one's own said is kept for writing it anew. */
export function createMessage(raw: MessageInput, store?: KnownMessages): ChatMessage {
  if (raw instanceof ChatMessage) return raw;
  if (isNotificationType(raw.type)) return createNotificationMessage(raw);
  // Where a file lies here is no word of the server's.
  const message = new ChatMessage(raw.cacheFilePath ? { ...raw, cacheFilePath: undefined } : raw);
  const known = store?.peekCacheItem(message.id);
  if (known && known !== message) message.takeOver(known, getCurrentUserID());
  return message;
}

export async function queryMessagesFromDatabase(
  cgid?: string | null,
  filter?: RowFilter | null,
  options?: QueryMessagesOptions,
): Promise<ChatMessage[]> {
  return readRows(await queryRawMessagesFromDatabase(cgid, filter, options));
}

/** One that can't be read costs none of the others. */
export function readRows(rows: readonly MessageInput[], store?: KnownMessages): ChatMessage[] {
  return rows.flatMap((row) => {
    try {
      return [createMessage(row, store)];
    } catch (error) {
      console.warn("A message can't be read and is left out.", error);
      return [];
    }
  });
}
