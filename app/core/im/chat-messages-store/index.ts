/**
 * Cache of all messages that this page has loaded. All new messages pass through `store`, which
 * updates their chats, saves them in the database and notifies subscribers.
 */
import { onInitedDatabase, onLostDatabase, putRows, writeToDatabase } from "@/core/db";
import { getCommonDataItem, putCommonDataItem } from "@/core/db/common-data";
import type { StoredRow } from "@/core/db/database";
import type { RawValues } from "@/core/db/entity";
import { flushOnLeave, WriteQueue } from "@/core/db/write-queue";
import { asStop, type Stop } from "@/core/events";
import { type Chat, type LatestMessagesUpdate, NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { type ChatMessage, isLocalMessageID } from "@/core/im/chat-message";
import { saveLocalNotifications } from "@/core/im/chat-message/local-notifications";
import { emitReceiveNewMessages } from "@/core/im/chat-message-notice";
import {
  offFetchingHistoryEvent,
  onFinishFetchingHistory,
  onStartFetchingHistory,
} from "@/core/im/chat-messages-history/fetch-history-events";
import { fetchChat, reportRead, toggleFreezeChat } from "@/core/im/chats-server-api";
import { chatsStore } from "@/core/im/chats-store";
import { isChatOpened, isWindowOpenAndFocused } from "@/core/im/opened-chat";
import { unsentWords } from "@/core/im/unsent-words";
import { getCurrentUserID, onUserLogout } from "@/core/profile";
import { failWhenOffline } from "@/core/server/request-failures";
import { delay } from "@/utils/delay";
import { type ChannelSubscriptionId, delayChannel } from "@/utils/event-channel";
import { CatchUp } from "./catch-up";
import { MessageLookUp, type StoreMessagesOptions } from "./look-up";
import { NotificationPlaces } from "./notification-places";
import {
  type ChatMessagePage,
  type FetchPageOptions,
  fetchMessagesByPage,
  loadNotificationsByPage,
  type PagerInput,
} from "./paging";
import { findNewestPlace, listBotIndexes } from "./places";
import { type MessageInput, readRows } from "./records";
import { findSavedGids, readHighestMessageID } from "./rows";
import { addSavedChanges } from "./saved-changes";

export type { KeyBy, LookUpOptions, StoreMessagesOptions } from "./look-up";
export { createMessage, queryMessagesFromDatabase, readRows } from "./records";
export {
  queryMessagesCountFromDatabase,
  queryRawMessagesFromDatabase,
} from "./rows";

/**
 * Number of missed messages that are processed at once. Between the batches, the page can handle
 * input.
 */
const SLICE = 50;
/** Number of rows per transaction, and number of rows per write request. */
const TRANSACTION_SIZE = 2000;
const WRITTEN_AT_ONCE = 100;
/** Maximum length of the message list of a chat that isn't open. */
const HIDDEN_LIST_LENGTH = 100;

const SYNC_POINT = ["im", "syncPoint"] as const;

const SAVED_MESSAGES = "saved-messages";
const MESSAGES_READY = "chat-messages-ready";

type AfterStoreHook = (chat: Chat, update: LatestMessagesUpdate, isUrgent: boolean) => unknown;

/** Collects what a batch of messages changes, for one notification. */
interface News {
  readonly messages: number[];
  readonly readChats: Set<Chat>;
}

export const isMessagePinnedInChat = (id: number, cgid: string): boolean =>
  chatsStore.peekCacheItem(cgid)?.isPinnedMessage(id) ?? false;

export class ChatMessagesStore extends MessageLookUp {
  readonly catchUp = new CatchUp({
    prepare: () => this.restoreUnsent(),
    store: (records) => this.storeMissed(records),
    onCaughtUp: (isCurrent) => this.becomeReady(isCurrent),
  });
  readonly unsaved = new WriteQueue<number, ChatMessage>({
    write: (messages, isLast) => this.saveMessagesToDatabase(messages, isLast),
    batchSize: TRANSACTION_SIZE,
  });
  private ready = false;
  private afterStore: AfterStoreHook | undefined;
  private readonly usedElsewhere = new Set<(message: ChatMessage) => boolean>();
  private readonly fetchingChats = new Set<string>();
  private readonly indexSubscriptions = new Map<
    ChannelSubscriptionId,
    { readonly cgid: string; readonly indexes: ReadonlySet<number> }
  >();

  private readonly notifications = new NotificationPlaces();

  /** This connection has fetched the missed messages, or has tried to. */
  get isReady(): boolean {
    return this.ready;
  }

  override reset(identify: string): boolean {
    const isOther = super.reset(identify);
    this.endConnection();
    if (isOther) {
      this.forgetLookUps(true);
      this.unsaved.clear();
      this.catchUp.syncPoint.reset(undefined);
      this.notifications.reset();
    }
    return isOther;
  }

  /** Reads the saved sync point before new messages are saved. */
  async open(identify: string): Promise<void> {
    if (!this.reset(identify)) return;
    try {
      const saved = await getCommonDataItem(...SYNC_POINT);
      const point = typeof saved === "number" ? saved : await readHighestMessageID();
      if (identify !== this.identify) return;
      this.catchUp.syncPoint.reset(point);
      await this.notifications.readLast();
    } catch (error) {
      console.error("The saved messages can't be read.", error);
    }
  }

  endConnection(): void {
    this.ready = false;
    this.forgetLookUps(false);
    this.catchUp.beginConnection();
  }

  override store(
    records: MessageInput | readonly MessageInput[] | null | undefined,
    options: StoreMessagesOptions = {},
  ): ChatMessage[] | undefined {
    const news: News = { messages: [], readChats: new Set() };
    const stored = this.take(records, options, news);
    this.tell(news);
    return stored;
  }

  private tell({ messages, readChats }: News): void {
    if (messages.length > 0) emitReceiveNewMessages(messages);
    for (const chat of readChats) reportRead(chat);
  }

  private take(
    records: MessageInput | readonly MessageInput[] | null | undefined,
    {
      skipChatFilter = false,
      putToDatabase = true,
      isNews = false,
      publishNow = false,
    }: StoreMessagesOptions,
    news: News,
  ): ChatMessage[] | undefined {
    if (!records) return undefined;
    const list = (Array.isArray(records) ? records : [records]) as readonly MessageInput[];
    const placed = this.notifications.place(readRows(list.filter(Boolean), this), {
      identify: this.identify,
      canNumber: this.ready,
      newestID: this.catchUp.syncPoint.newest,
    });
    const messages = skipChatFilter ? placed : placed.filter(belongsToChat);
    if (messages.length === 0) return undefined;
    const newIDs = new Set(
      isNews ? messages.filter((message) => this.isNew(message)).map(({ id }) => id) : [],
    );
    for (const message of messages) {
      this._cache.set(message.id, message);
      this.forgetMiss(message);
      if (message.cgid) this.unionIdMap.set(message.unionId, message.id);
      if (message.isInLocal && !message.deleted) unsentWords.keep(message);
      else unsentWords.forget(message);
      if (putToDatabase && !message.isInLocal) this.unsaved.add(message.id, message);
    }
    this.updateChats(messages, newIDs, news, publishNow);
    if (publishNow) this.channel.publishNow(messages);
    else this.channel.publish(messages);
    return messages;
  }

  private isNew(message: ChatMessage): boolean {
    const { id } = message;
    if (message.isInLocal) return false;
    if (!message.isNotification) return this.catchUp.syncPoint.arrive(id);
    return this.notifications.isNew(message);
  }

  private updateChats(
    messages: readonly ChatMessage[],
    newIDs: ReadonlySet<number>,
    news: News,
    isUrgent: boolean,
  ): void {
    const currentUserID = getCurrentUserID();
    const changed: Chat[] = [];
    let unreadChanged = false;
    for (const [cgid, group] of groupByChat(messages)) {
      const chat = chatsStore.peekCacheItem(cgid);
      if (!chat) continue;
      const isOpened = isChatOpened(cgid);
      const { latestMessageIndexes, unreadMessagesCount } = chat;
      const update = chat.setLatestMessages(group, {
        currentUserID,
        isFocusedActiveChat: isOpened && isWindowOpenAndFocused(),
        isNews: ({ id }) => newIDs.has(id),
      });
      if (!isOpened && !chat.isNotification)
        chat.shrinkMessageIndexList(Math.max(HIDDEN_LIST_LENGTH, latestMessageIndexes.length));
      const { newMessages, newUnread, deletedUnread, lastReadChanged } = update;
      const hasUnread = newUnread.length > 0;
      // After an offline period, the chat list already contains the newest message, so
      // `frozenCanceled` isn't set.
      const isBackOnList = update.frozenCanceled || (chat.frozen && hasUnread);
      // Messages that were only looked up change the count, too, if they concern other members.
      const isCountOther = chat.unreadMessagesCount !== unreadMessagesCount;
      if (update.updated || lastReadChanged || hasUnread || isCountOther) changed.push(chat);
      news.messages.push(...newMessages);
      unreadChanged ||= hasUnread || deletedUnread.length > 0;
      if (lastReadChanged) news.readChats.add(chat);
      if (isBackOnList) {
        chat.frozen = false;
        toggleFreezeChat(chat, false).catch(console.warn);
      }
      for (const id of update.localDeletedMessages) this.deleteCacheItem(id);
      if (chat.isLocal && group.some(({ isInLocal }) => !isInLocal)) this.fetchRecord(chat);
      this.afterStore?.(chat, update, isUrgent);
    }
    if (changed.length > 0) chatsStore.store(changed);
    if (changed.length > 0 || unreadChanged) chatsStore.announceUnread(unreadChanged);
  }

  /**
   * Fetches the record of a chat that only existed locally, after the server has sent a message in
   * it.
   */
  private fetchRecord({ gid, isOne2One }: Chat): void {
    if (!isOne2One || this.fetchingChats.has(gid)) return;
    this.fetchingChats.add(gid);
    fetchChat(gid)
      .catch((error: unknown) => console.warn(`The record of "${gid}" is missing.`, error))
      .finally(() => this.fetchingChats.delete(gid));
  }

  /**
   * Sets the function that is called for each chat whose messages were stored. There can only be
   * one.
   */
  afterStoreChatMessages(hook: AfterStoreHook): Stop {
    if (this.afterStore) console.error("A listener for stored messages is already registered.");
    this.afterStore = hook;
    return () => {
      this.afterStore = undefined;
    };
  }

  /** Deletes a message that isn't on the server. */
  deleteLocalMessage(id: number): boolean {
    const message = this.peekCacheItem(id);
    if (!message?.markLocalDeleted()) return false;
    this.store(message, { publishNow: true });
    return true;
  }

  /**
   * Restores the unsent messages of the last session as failed ones. They aren't sent
   * automatically.
   */
  private async restoreUnsent(): Promise<void> {
    const { identify } = this;
    const { returning } = unsentWords;
    if (returning.size === 0) return;
    const taken = new Set(await findSavedGids([...returning.keys()]));
    if (identify !== this.identify) return;
    for (const message of readRows([...returning.values()])) {
      message.wasSent = true;
      message.markSendFailed();
      if (taken.has(message.gid)) unsentWords.forget(message);
      else this.store(message, { putToDatabase: false });
    }
  }

  saveAll(): void {
    for (const message of this.all) if (!message.isInLocal) this.unsaved.add(message.id, message);
  }

  private async saveMessagesToDatabase(
    messages: ReadonlyMap<number, ChatMessage>,
    isLast: boolean,
  ): Promise<void> {
    const { identify } = this;
    const rows: StoredRow[] = [];
    // If no other messages are waiting, all messages up to the sync point are saved with this
    // batch.
    const point = isLast ? this.catchUp.syncPoint.value : undefined;
    const isWritten = await writeToDatabase(identify, ({ chatMessages, common }) => {
      if (!chatMessages || !common) throw new Error("The database is not open.");
      return chatMessages.db.transaction("rw", chatMessages, common, async () => {
        const waiting = [...messages.values()];
        while (waiting.length > 0) {
          const piece = waiting.splice(0, WRITTEN_AT_ONCE).map((message) => message.plain());
          rows.push(...piece);
          await putRows(chatMessages, piece);
        }
        await addSavedChanges(common, rows);
        if (point !== undefined) await putCommonDataItem(...SYNC_POINT, point);
      });
    });
    if (!isWritten) throw new Error("The user's database is not open.");
    if (identify && identify === this.identify && this.unsaved.size === 0) {
      saveLocalNotifications(identify);
    }
    delayChannel.publishNow(SAVED_MESSAGES, rows);
  }

  /** Returns whether all missed messages were fetched. */
  fetchMissedMessages(): Promise<boolean> {
    return this.catchUp.fetchMissed();
  }

  /** Fetches messages that have changed while this device was offline. */
  fetchOfflineMessagesFromRemote(): Promise<boolean> {
    return this.catchUp.fetchChanged();
  }

  /** Called when this connection has fetched the missed messages, or has tried to. */
  private async becomeReady(isCurrent: () => boolean): Promise<void> {
    const notifications = await this.notifications.read().catch((error: unknown) => {
      console.warn("The notifications can't be shown.", error);
      return [];
    });
    if (!isCurrent()) return;
    this.ready = true;
    this.showNotifications(notifications);
    delayChannel.publishNow(MESSAGES_READY);
  }

  /**
   * Stores the newest message of each chat in the server's chat list. Earlier messages may still be
   * missing.
   */
  storeListedMessages(records: readonly RawValues[]): void {
    for (const { id } of this.store(records, { skipChatFilter: true }) ?? []) {
      if (!isLocalMessageID(id)) this.catchUp.syncPoint.see(id);
    }
  }

  private async storeMissed(records: readonly RawValues[]): Promise<void> {
    const { identify } = this;
    const news: News = { messages: [], readChats: new Set() };
    let before: readonly ChatMessage[] = [];
    for (let start = 0; start < records.length; start += SLICE) {
      if (start > 0) await delay(0);
      // Another account has logged in.
      if (identify !== this.identify) return;
      const slice = records.slice(start, start + SLICE);
      const stored = this.take(slice, { isNews: true }, news) ?? [];
      // Messages that are no longer in a chat's list aren't needed in memory.
      this.forgetUnused(before.map(({ id }) => id));
      before = stored;
    }
    this.tell(news);
  }

  /**
   * Shows the saved notifications, and assigns indexes to those that arrived before the store was
   * ready.
   */
  private showNotifications(rows: readonly StoredRow[]): void {
    const chat = chatsStore.peekCacheItem(NOTIFICATION_CHAT_GID);
    if (!chat || chat.isDeleted) return;
    const unknown = readRows(rows.filter(({ id }) => !this.hasCacheItem(Number(id))));
    const isOne = ({ cgid }: ChatMessage): boolean => cgid === NOTIFICATION_CHAT_GID;
    const all = [...this.filter(isOne), ...unknown].sort((a, b) => a.id - b.id);
    this.store(all.filter(({ index }) => index === 0));
    this.store(
      unknown.filter((message) => !this.hasCacheItem(message.id)),
      { putToDatabase: false },
    );
    chat.showOlder(all.map(({ index }) => index));
    chatsStore.store(chat, { putToDatabase: false });
  }

  fetchChatMessagesByPage(cgid: string, options?: FetchPageOptions): Promise<ChatMessagePage> {
    const page = fetchMessagesByPage(this, cgid, options);
    return options?.failOnError ? failWhenOffline(page) : page;
  }

  /** Returns the place of a message, by which the pages around it can be requested. */
  async findPlace(cgid: string, id: number): Promise<number> {
    const indexes = listBotIndexes(cgid, this.identify);
    if (!indexes) return id;
    const { index = 1 } = (await this.asyncGetMessage(cgid, id)) ?? {};
    return Math.max(1, indexes.filter((one) => one <= index).length);
  }

  getNewestPlace(cgid: string): number {
    return findNewestPlace(cgid, this.identify);
  }

  loadNotificationsByPage(pager?: PagerInput, reverse = true): Promise<ChatMessagePage> {
    return loadNotificationsByPage(this, pager, reverse);
  }

  /** Keeps messages in memory while the function returns true for them. */
  keepWhile(isUsed: (message: ChatMessage) => boolean): Stop {
    this.usedElsewhere.add(isUsed);
    return () => this.usedElsewhere.delete(isUsed);
  }

  /**
   * Removes messages from memory that no chat shows and that have no subscribers. They can be
   * loaded again.
   */
  forgetUnused(ids: Iterable<number>): void {
    const uses = [...this.usedElsewhere];
    const shown = new Map<string, ReadonlySet<number>>();
    const isShown = ({ cgid, index }: ChatMessage): boolean => {
      const indexes =
        shown.get(cgid) ?? new Set(chatsStore.peekCacheItem(cgid)?.latestMessageIndexes);
      shown.set(cgid, indexes);
      return indexes.has(index);
    };
    const isSubscribed = (message: ChatMessage): boolean =>
      this.channel.getSubscription(message.id) !== undefined ||
      [...this.indexSubscriptions.values()].some(
        ({ cgid, indexes }) => cgid === message.cgid && indexes.has(message.index),
      );
    for (const id of ids) {
      const message = this.peekCacheItem(id);
      if (!message || message.isInLocal || isShown(message) || isSubscribed(message)) continue;
      if (uses.some((isUsed) => isUsed(message))) continue;
      this.deleteCacheItem(id);
      this.unionIdMap.delete(message.unionId);
    }
  }

  /**
   * Subscribes to the messages with these indexes. The listener receives proxies of the changed
   * ones.
   */
  subscribeByIndices(
    indexes: readonly number[],
    cgid: string,
    listener: (messages: readonly object[]) => unknown,
  ): ChannelSubscriptionId {
    const wanted = new Set(indexes);
    const id = this.subscribeAny((messages) => {
      const own = messages.filter((message) => message.cgid === cgid && wanted.has(message.index));
      if (own.length > 0) listener(own.map(({ proxy }) => proxy));
    });
    this.indexSubscriptions.set(id, { cgid, indexes: wanted });
    return id;
  }

  protected override afterUnsubscribe(
    ids: ChannelSubscriptionId | readonly ChannelSubscriptionId[],
  ): void {
    for (const id of [ids].flat()) this.indexSubscriptions.delete(id as ChannelSubscriptionId);
  }

  /** Subscribes to database writes. The listener receives the saved rows. */
  subscribeMessagesSaved(listener: (rows: readonly StoredRow[]) => unknown): ChannelSubscriptionId {
    return delayChannel.subscribe(
      SAVED_MESSAGES,
      listener as (...rows: readonly unknown[]) => unknown,
    );
  }

  unsubscribeMessagesSaved(id: ChannelSubscriptionId): boolean {
    return delayChannel.unsubscribe(id);
  }

  subscribeChatMessagesReadyEvent(listener: () => unknown): ChannelSubscriptionId {
    return delayChannel.subscribe(MESSAGES_READY, listener);
  }

  unsubscribeChatMessagesReadyEvent(id: ChannelSubscriptionId): boolean {
    return delayChannel.unsubscribe(id);
  }
}

function groupByChat(messages: readonly ChatMessage[]): ReadonlyMap<string, ChatMessage[]> {
  const groups = new Map<string, ChatMessage[]>();
  for (const message of messages) {
    const group = groups.get(message.cgid);
    if (group) group.push(message);
    else groups.set(message.cgid, [message]);
  }
  return groups;
}

/** Messages of chats that the user isn't a member of are ignored. */
const belongsToChat = ({ cgid }: ChatMessage): boolean => {
  const chat = chatsStore.getChat(cgid);
  return Boolean(chat) && !chat?.isDeleted;
};

export const chatMessagesStore = new ChatMessagesStore();
export default chatMessagesStore;

/** Connects the store to the session, the chats and the downloads of histories. */
export function startChatMessagesStore(): Stop {
  const chatsReady = chatsStore.subscribeChatsReadyEvent(() => chatMessagesStore.catchUp.run());
  const download = [
    onStartFetchingHistory(() => chatMessagesStore.beginDownload()),
    onFinishFetchingHistory(() => chatMessagesStore.endDownload()),
  ];
  return asStop(
    () => chatsStore.unsubscribeChatsReadyEvent(chatsReady),
    () => offFetchingHistoryEvent(...download),
    onInitedDatabase((identify) => chatMessagesStore.open(identify)),
    onUserLogout(() => {
      chatMessagesStore.endConnection();
      return chatMessagesStore.unsaved.flush();
    }),
    flushOnLeave(chatMessagesStore.unsaved),
    onLostDatabase(() => chatMessagesStore.saveAll()),
  );
}

/** For the developer console. */
Object.assign(globalThis, { $chatMessagesStore: chatMessagesStore });
