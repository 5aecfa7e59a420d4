/** What a batch of messages changes in its chat: the newest message, the unread ones, the unsent ones. */
import type { Bulletin, ChatMessage, PlainMessage } from "@/core/im/chat-message";
import type { ReadableChat } from "./reading";

export interface LatestMessagesOptions {
  /** Without it every message concerns the user and none is their own. */
  readonly currentUserID?: number | undefined;
  /** The user is looking at the chat: what comes is read. */
  readonly isFocusedActiveChat?: boolean;
  /** Tells messages that have just come from those that were looked up; all are new unless set. */
  readonly isNews?: (message: ChatMessage) => boolean;
}

export interface LatestMessagesUpdate {
  /** The saved fields that changed. */
  readonly updated: readonly string[] | false;
  /** Ids of messages that became unread. */
  readonly newUnread: readonly number[];
  /** Ids of recalled messages. */
  readonly deletedUnread: readonly number[];
  /** Ids of messages that the user is to be told of. */
  readonly newMessages: readonly number[];
  readonly bulletins: readonly Bulletin[];
  /** Something new came to a frozen chat. */
  readonly frozenCanceled: boolean;
  /** Ids of the unsent messages, by gid. */
  readonly localMessages: Readonly<Record<string, number>>;
  readonly localMessagesChanged: boolean;
  /** Ids of unsent messages that were withdrawn. */
  readonly localDeletedMessages: readonly number[];
  /** Other messages are shown than before. */
  readonly latestMessagesUpdated: boolean;
  /** The read mark moved forward. */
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
    // A notification without a number has no place yet.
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
