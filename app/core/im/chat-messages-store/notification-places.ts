/**
 * Assigns indexes to notifications: after the last message in the bot chat, or consecutive numbers
 * in the notification chat if the server has no bot.
 */
import type { StoredRow } from "@/core/db/database";
import { type Chat, getTavobotGid, NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { type ChatMessage, isLocalMessageID } from "@/core/im/chat-message";
import {
  placeLocalNotification,
  setLastLocalNotification,
} from "@/core/im/chat-message/local-notifications";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser } from "@/core/profile";
import { VersionSupport } from "@/core/server/feature-versions";
import { queryRawMessagesFromDatabase } from "./rows";

/** Number of notifications that are shown. The notification chat can't load older ones. */
const SHOWN = 1000;

interface PlaceOptions {
  readonly identify: string | undefined;
  /** The last number in the notification chat is known. */
  readonly canNumber: boolean;
  /** Id of the newest message. Notifications of extensions keep it, because chats are sorted by id. */
  readonly newestID: number;
}

const isNumbered = ({ index }: StoredRow): boolean => index !== 0;

/** Those of extensions have far larger ids. */
const isFromServer = ({ id }: StoredRow): boolean => !isLocalMessageID(Number(id));

function findBotChat(): Chat | undefined {
  const user = getCurrentUser();
  const hasBot = user?.isVersionSupport(VersionSupport.tavobot);
  return user && hasBot ? chatsStore.peekCacheItem(getTavobotGid(user.id)) : undefined;
}

function placeBehind(
  { gid, lastMessageIndex }: Chat,
  messages: readonly ChatMessage[],
  identify: string,
): ChatMessage[] {
  let last: ChatMessage | undefined;
  let behind = lastMessageIndex;
  const placed = messages.filter((message) => {
    const isForBot = message.cgid === gid || message.cgid === NOTIFICATION_CHAT_GID;
    if (!message.isNotification || !isForBot || !Number.isInteger(message.index)) return true;
    const index = placeLocalNotification(identify, message.id, behind);
    if (index === undefined) return false;
    behind = Math.max(behind, index);
    Object.assign(message, { index, cgid: gid, date: Date.now() });
    last = message;
    return true;
  });
  if (last) setLastLocalNotification(identify, last.plain());
  return placed;
}

export class NotificationPlaces {
  private lastIndex = 0;
  private lastID = 0;
  /** Indexes by id, because servers send their last notifications again at each login. */
  private readonly numbers = new Map<number, number>();

  reset(): void {
    this.numbers.clear();
    this.lastIndex = 0;
    this.lastID = 0;
  }

  /**
   * Reads the indexes and the last id of the notification chat. Notifications that the server sends
   * again can be saved without an index before the chat is shown.
   */
  async readLast(): Promise<void> {
    const [numbered, [sent]] = await Promise.all([
      queryRawMessagesFromDatabase(NOTIFICATION_CHAT_GID, isNumbered, { limit: SHOWN }),
      queryRawMessagesFromDatabase(NOTIFICATION_CHAT_GID, isFromServer, { limit: 1 }),
    ]);
    for (const { id, index } of numbered) this.numbers.set(Number(id), Number(index));
    this.lastIndex = Number(numbered[0]?.index) || 0;
    this.lastID = Number(sent?.id) || 0;
  }

  /** Reads the newest notifications, which are only saved locally. */
  async read(): Promise<readonly StoredRow[]> {
    const chat = chatsStore.peekCacheItem(NOTIFICATION_CHAT_GID);
    if (!chat || chat.isDeleted) return [];
    const rows = await queryRawMessagesFromDatabase(NOTIFICATION_CHAT_GID, null, { limit: SHOWN });
    for (const { id, index } of rows) if (index) this.numbers.set(Number(id), Number(index));
    return rows;
  }

  /** Assigns indexes and removes notifications that have arrived before. */
  place(messages: ChatMessage[], { identify, canNumber, newestID }: PlaceOptions): ChatMessage[] {
    const notifications = messages.filter(({ isNotification }) => isNotification);
    if (notifications.length === 0) return messages;
    for (const message of notifications) {
      const isSorted = !isLocalMessageID(message.id) || message.data.orderID !== undefined;
      if (!isSorted) message.setDataValue("orderID", newestID);
    }
    const botChat = findBotChat();
    if (botChat && identify) return placeBehind(botChat, messages, identify);
    if (canNumber) this.number(messages);
    return messages;
  }

  private number(messages: readonly ChatMessage[]): void {
    const unnumbered = messages.filter(
      ({ cgid, index }) => cgid === NOTIFICATION_CHAT_GID && index === 0,
    );
    for (const message of unnumbered.sort((a, b) => a.id - b.id)) {
      message.index = this.numbers.get(message.id) ?? ++this.lastIndex;
      this.numbers.set(message.id, message.index);
    }
  }

  isNew({ cgid, id }: ChatMessage): boolean {
    // In the bot chat, known notifications were already removed by `place`.
    if (cgid !== NOTIFICATION_CHAT_GID || isLocalMessageID(id)) return true;
    if (id <= this.lastID) return false;
    this.lastID = id;
    return true;
  }
}
