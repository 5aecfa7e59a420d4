/** Creates messages from server data and database rows. */
import type { RawValues } from "@/core/db/entity";
import { ChatMessage, TYPES } from "@/core/im/chat-message";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { getCurrentUserID } from "@/core/profile";
import { type QueryMessagesOptions, queryRawMessagesFromDatabase, type RowFilter } from "./rows";

export type MessageInput = ChatMessage | RawValues;

/** Cache that may contain the previous record of a message. */
interface KnownMessages {
  peekCacheItem(id: number): ChatMessage | undefined;
}

const isNotificationType = (type: unknown): boolean =>
  type === TYPES.notification || type === TYPES.notify;

/**
 * Creates a message. If the user has recalled it, keeps its previous content for editing it again.
 */
export function createMessage(raw: MessageInput, store?: KnownMessages): ChatMessage {
  if (raw instanceof ChatMessage) return raw;
  if (isNotificationType(raw.type)) return createNotificationMessage(raw);
  // The server can't set the local path of a file.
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

/** Skips rows that can't be read. */
export function readRows(rows: readonly MessageInput[], store?: KnownMessages): ChatMessage[] {
  return rows.flatMap((row) => {
    try {
      return [createMessage(row, store)];
    } catch (error) {
      console.warn("An invalid message is skipped.", error);
      return [];
    }
  });
}
