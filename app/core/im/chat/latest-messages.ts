/**
 * Determines what a batch of messages changes in its chat: the newest, the unread and the unsent
 * messages.
 */
import type { Bulletin, ChatMessage, PlainMessage } from "@/core/im/chat-message";
import type { ReadableChat } from "./reading";

export interface LatestMessagesOptions {
  /** If missing, all messages concern the user and none was sent by them. */
  readonly currentUserID?: number | undefined;
  /** The user is looking at the chat, so new messages are read immediately. */
  readonly isFocusedActiveChat?: boolean;
  /** Returns false for messages that were only looked up. By default, all messages are new. */
  readonly isNews?: (message: ChatMessage) => boolean;
}

export interface LatestMessagesUpdate {
  /** Names of the saved fields that have changed. */
  readonly updated: readonly string[] | false;
  /** Ids of messages that became unread. */
  readonly newUnread: readonly number[];
  /** Ids of recalled messages. */
  readonly deletedUnread: readonly number[];
  /** Ids of messages about which the user is notified. */
  readonly newMessages: readonly number[];
  readonly bulletins: readonly Bulletin[];
  /** A new message has arrived in a frozen chat. */
  readonly frozenCanceled: boolean;
  /** Ids of the unsent messages, by gid. */
  readonly localMessages: Readonly<Record<string, number>>;
  readonly localMessagesChanged: boolean;
  /** Ids of deleted unsent messages. */
  readonly localDeletedMessages: readonly number[];
  /** The list of shown messages has changed. */
  readonly latestMessagesUpdated: boolean;
  /** The read position has changed. */
  readonly lastReadChanged: boolean;
}

export interface LatestMessages {
  readonly newest: PlainMessage | undefined;
  readonly readIndex: number;
  readonly indexes: readonly number[];
  /** Indexes that never count as unread. */
  readonly passedOver: readonly number[];
  readonly report: Omit<
    LatestMessagesUpdate,
    "updated" | "frozenCanceled" | "latestMessagesUpdated" | "lastReadChanged"
  >;
}

const isSameMessage = (first: PlainMessage, second: PlainMessage): boolean =>
  first.index === second.index &&
  first.deleted === second.deleted &&
  first.content === second.content &&
  first.id === second.id;

export function readLatestMessages(
  chat: ReadableChat,
  messages: readonly ChatMessage[],
  { currentUserID, isFocusedActiveChat = false, isNews = () => true }: LatestMessagesOptions,
): LatestMessages {
  const { mute, lastMessageInfo } = chat;
  const isReadAtOnce = isFocusedActiveChat || chat.isDismissed || chat.isDeleted;
  const localMessages = new Map(Object.entries(chat.localMessages));
  let localMessagesChanged = false;
  let newest: ChatMessage | undefined;
  let lastIndex = chat.lastMessageIndex;
  let readIndex = chat.lastReadMessageIndex;
  const indexes: number[] = [];
  const passedOver: number[] = [];
  const localDeletedMessages: number[] = [];
  const deletedUnread: number[] = [];
  const newUnread: number[] = [];
  const newMessages: number[] = [];
  const bulletins: Bulletin[] = [];

  for (const message of messages) {
    const { id, gid, index, deleted } = message;
    const localID = localMessages.get(gid);
    if (message.isInLocal) {
      if (deleted) localDeletedMessages.push(id);
      if (deleted ? localMessages.delete(gid) : localID !== id) localMessagesChanged = true;
      if (!deleted) localMessages.set(gid, id);
      continue;
    }
    if (localID !== undefined) {
      localMessages.delete(gid);
      localMessagesChanged = true;
    }
    // Notifications that have no index yet aren't shown.
    if (index > 0) indexes.push(index);
    if (index >= lastIndex) {
      lastIndex = index;
      newest = message;
    }
    const isMine = currentUserID !== undefined && message.isSender(currentUserID);
    const concernsMe = currentUserID === undefined || message.isReminder(currentUserID);
    if (deleted) deletedUnread.push(id);
    if (deleted || !concernsMe) passedOver.push(index);
    if (index > readIndex && (isReadAtOnce || isMine)) readIndex = index;
    if (!isMine && !deleted && index > readIndex && isNews(message)) {
      if (concernsMe) newUnread.push(id);
      if (!mute) newMessages.push(id);
    }
    const { bulletin } = message;
    if (bulletin) bulletins.push(bulletin);
  }

  const info = newest?.plain();
  return {
    newest: info && lastMessageInfo && isSameMessage(info, lastMessageInfo) ? undefined : info,
    readIndex,
    indexes,
    passedOver,
    report: {
      newUnread,
      deletedUnread,
      newMessages,
      bulletins,
      localMessages: Object.fromEntries(localMessages),
      localMessagesChanged,
      localDeletedMessages,
    },
  };
}
