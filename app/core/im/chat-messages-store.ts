/**
 * All messages that this page has seen. Whatever comes in passes through `store`: from here the chats
 * learn what is new and unread, the database gets its rows and subscribers hear of it.
 */
import { putRows, setCallbackOnInitedDatabase, writeToDatabase } from "@/core/db";
import { getCommonDataItem, putCommonDataItem } from "@/core/db/common-data";
import type { StoredRow } from "@/core/db/database";
import { DataStore, type StoreOptions } from "@/core/db/datastore";
import type { RawValues } from "@/core/db/entity";
import { getCurrentUser, getCurrentUserID, onUserLogout } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { delay } from "@/utils/delay";
import { DelayAction } from "@/utils/delay-action";
import { type ChannelSubscriptionId, delayChannel } from "@/utils/event-channel";
import { type ExtensionAPI, registerExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { CatchUp } from "./catch-up";
import { type Chat, type LatestMessagesUpdate, NOTIFICATION_CHAT_GID } from "./chat";
import { ChatMessage, isLocalMessageID, TYPES } from "./chat-message";
import { emitReceiveNewMessages } from "./chat-message-notice";
import { fetchChat, toggleFreezeChat } from "./chats-server-api";
import { chatsStore } from "./chats-store";
import { onFinishFetchingHistory, onStartFetchingHistory } from "./fetch-history-events";
import {
  type ChatMessagePage,
  type FetchPageOptions,
  fetchMessagesByPage,
  loadNotificationsByPage,
  type PagerInput,
} from "./message-paging";
import {
  type QueryMessagesOptions,
  queryRawMessagesFromDatabase,
  type RowFilter,
  readHighestMessageID,
  readRowsByID,
  readRowsByUnionID,
} from "./message-rows";
import { createNotificationMessage } from "./notification-message";
import { NotificationPlaces } from "./notification-places";
import { isChatOpened, isWindowOpenAndFocused } from "./opened-chat";
import { flushOnLeave, WriteQueue } from "./write-queue";

export {
  queryMessagesCountFromDatabase,
  queryRawMessagesFromDatabase,
} from "./message-rows";

export type KeyBy = "id" | "index";

const PUBLISH = { pause: 120, longestWait: 500 };
const LOAD = { pause: 200, longestWait: 400 };
/** So many missed messages are taken at once; then whoever types has a turn. */
const SLICE = 50;
/** So many rows go into a transaction, and so many are handed over without a break. */
const TRANSACTION_SIZE = 2000;
const WRITTEN_AT_ONCE = 100;
/** A list nobody looks at stays as short as this. */
const HIDDEN_LIST_LENGTH = 100;
/** After a download the database still writes. */
const AFTER_HISTORY = 2000;

const SYNC_POINT = ["im", "syncPoint"] as const;

const SAVED_MESSAGES = "saved-messages";
const MESSAGES_READY = "chat-messages-ready";

export interface StoreMessagesOptions extends StoreOptions<ChatMessage, number, RawValues> {
  /** Keep messages of chats that aren't known yet. */
  readonly skipChatFilter?: boolean;
  readonly putToDatabase?: boolean;
  /** They have just come from the server, pushed or missed: only such ones are told as new. */
  readonly isNews?: boolean;
  /** The user waits for them to appear. */
  readonly publishNow?: boolean;
}

export interface LookUpOptions {
  readonly keyBy?: KeyBy;
  readonly skipChatFilter?: boolean;
  /** Reject when the server can't be asked, in place of answering nothing. */
  readonly failOnError?: boolean;
}

type MessageInput = ChatMessage | RawValues;
type AfterStoreHook = (chat: Chat, update: LatestMessagesUpdate, isUrgent: boolean) => unknown;

/** What is told once for many messages. */
interface News {
  readonly messages: number[];
  readonly readChats: Set<Chat>;
}

const toRecords = (value: unknown): RawValues[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];

const isNotificationType = (type: unknown): boolean =>
  type === TYPES.notification || type === TYPES.notify;

/** A record as a message. What a recalled one of one's own said is kept for writing it anew. */
export function createMessage(raw: MessageInput, store?: ChatMessagesStore): ChatMessage {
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
export function readRows(rows: readonly MessageInput[], store?: ChatMessagesStore): ChatMessage[] {
  return rows.flatMap((row) => {
    try {
      return [createMessage(row, store)];
    } catch (error) {
      console.warn("A message can't be read and is left out.", error);
      return [];
    }
  });
}

export const isMessagePinnedInChat = (id: number, cgid: string): boolean =>
  chatsStore.peekCacheItem(cgid)?.isPinnedMessage(id) ?? false;

export class ChatMessagesStore extends DataStore<ChatMessage, number, RawValues> {
  /** Message ids by "<chat>@<index>". */
  readonly unionIdMap = new Map<string, number>();
  readonly catchUp = new CatchUp({
    store: (records) => this.storeMissed(records),
    onCaughtUp: (isCurrent) => this.becomeReady(isCurrent),
  });
  readonly unsaved = new WriteQueue<number, ChatMessage>({
    write: (messages, isLast) => this.saveMessagesToDatabase(messages, isLast),
    batchSize: TRANSACTION_SIZE,
  });
  private ready = false;
  private afterStore: AfterStoreHook | undefined;
  private readonly usedElsewhere: ((message: ChatMessage) => boolean)[] = [];
  private readonly fetchingChats = new Set<string>();
  private readonly indexSubscriptions = new Map<
    ChannelSubscriptionId,
    { readonly cgid: string; readonly indexes: ReadonlySet<number> }
  >();

  private readonly notifications = new NotificationPlaces();

  /** What was asked for and isn't here, by how it is named and by chat. */
  private readonly wanted = {
    id: new Map<string, Set<number>>(),
    index: new Map<string, Set<number>>(),
  };
  /** What no source has: asked for once in each connection. */
  private nowhere = new Set<string>();
  private notSaved = new Set<string>();
  private readonly loadAction = new DelayAction(
    () => this.loadWanted(),
    LOAD.pause,
    null,
    false,
    LOAD.longestWait,
  );
  /** A whole history comes in: look-ups wait. */
  private isDownloading = false;
  private downloadEnd: ReturnType<typeof setTimeout> | undefined;

  constructor(identify?: string) {
    super(ChatMessage.NAME, identify, {
      channelDelayTime: PUBLISH.pause,
      channelLongestWait: PUBLISH.longestWait,
    });
  }

  /** This connection has caught up, or has tried to. */
  get isReady(): boolean {
    return this.ready;
  }

  override reset(identify: string): boolean {
    const isOther = super.reset(identify);
    this.endConnection();
    if (isOther) {
      this.unionIdMap.clear();
      this.unsaved.clear();
      this.catchUp.syncPoint.reset(undefined);
      this.notifications.reset();
      for (const wanted of Object.values(this.wanted)) wanted.clear();
    }
    return isOther;
  }

  /** Reads up to where everything is here, before anything new is saved. */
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
    this.nowhere = new Set();
    this.notSaved = new Set();
    this.catchUp.beginConnection();
  }

  // Storing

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
    for (const chat of readChats) chatsStore.reportRead(chat);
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
    const placed = this.notifications.place(
      readRows(list.filter(Boolean), this),
      this.identify,
      this.ready,
    );
    const messages = skipChatFilter ? placed : placed.filter(belongsToChat);
    if (messages.length === 0) return undefined;
    const newIDs = new Set(
      isNews ? messages.filter((message) => this.isNew(message)).map(({ id }) => id) : [],
    );
    for (const message of messages) {
      this._cache.set(message.id, message);
      if (message.cgid) this.unionIdMap.set(message.unionId, message.id);
      if (putToDatabase && !isLocalMessageID(message.id)) this.unsaved.add(message.id, message);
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
      const { length } = chat.latestMessageIndexes;
      const update = chat.setLatestMessages(group, {
        currentUserID,
        isFocusedActiveChat: isOpened && isWindowOpenAndFocused(),
        isNews: ({ id }) => newIDs.has(id),
      });
      if (!isOpened && !chat.isNotification)
        chat.shrinkMessageIndexList(Math.max(HIDDEN_LIST_LENGTH, length));
      const { newMessages, newUnread, deletedUnread, lastReadChanged, frozenCanceled } = update;
      if (update.updated || lastReadChanged || frozenCanceled) changed.push(chat);
      news.messages.push(...newMessages);
      unreadChanged ||= newUnread.length > 0 || deletedUnread.length > 0;
      if (lastReadChanged) news.readChats.add(chat);
      if (frozenCanceled) toggleFreezeChat(chat, false).catch(console.warn);
      for (const id of update.localDeletedMessages) this.deleteCacheItem(id);
      if (chat.isLocal && group.some(({ isInLocal }) => !isInLocal)) this.fetchRecord(chat);
      this.afterStore?.(chat, update, isUrgent);
    }
    if (changed.length > 0) chatsStore.store(changed);
    if (changed.length > 0 || unreadChanged) chatsStore.announceUnread(unreadChanged);
  }

  /** A message of the server in a chat that so far exists only here: now it exists there. */
  private fetchRecord({ gid, isOne2One }: Chat): void {
    if (!isOne2One || this.fetchingChats.has(gid)) return;
    this.fetchingChats.add(gid);
    fetchChat(gid)
      .catch((error: unknown) => console.warn(`The record of "${gid}" is missing.`, error))
      .finally(() => this.fetchingChats.delete(gid));
  }

  /** The hook is called for every chat that a `store` call touches. There is one. */
  afterStoreChatMessages(hook: AfterStoreHook): void {
    if (this.afterStore) console.error("Somebody else follows the stored messages already.");
    this.afterStore = hook;
  }

  /** Withdraws a message that the server doesn't have. */
  deleteLocalMessage(id: number): boolean {
    const message = this.peekCacheItem(id);
    if (!message?.markLocalDeleted()) return false;
    this.store(message, { publishNow: true });
    return true;
  }

  private async saveMessagesToDatabase(
    messages: ReadonlyMap<number, ChatMessage>,
    isLast: boolean,
  ): Promise<void> {
    const rows: StoredRow[] = [];
    // With nothing left to write, all up to the point is in the database once these are.
    const point = isLast ? this.catchUp.syncPoint.value : undefined;
    const isWritten = await writeToDatabase(this.identify, ({ chatMessages, common }) => {
      if (!chatMessages || !common) throw new Error("The database is not open.");
      return chatMessages.db.transaction("rw", chatMessages, common, async () => {
        const waiting = [...messages.values()];
        while (waiting.length > 0) {
          const piece = waiting.splice(0, WRITTEN_AT_ONCE).map((message) => message.plain());
          rows.push(...piece);
          await putRows(chatMessages, piece);
        }
        if (point !== undefined) await putCommonDataItem(...SYNC_POINT, point);
      });
    });
    if (!isWritten) throw new Error("The user's database is not open.");
    delayChannel.publishNow(SAVED_MESSAGES, rows);
  }

  // Catching up

  /** Whether all that was missed is here now. */
  fetchMissedMessages(): Promise<boolean> {
    return this.catchUp.fetchMissed();
  }

  /** Messages that have changed while this device was offline. */
  fetchOfflineMessagesFromRemote(): Promise<boolean> {
    return this.catchUp.fetchChanged();
  }

  /** This connection has caught up, as far as it could. */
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

  /** The newest message of each chat, as the server lists the chats. Before them some may be missing. */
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
      // Later ones of the same chats may have taken their places in the lists.
      this.forgetUnused(before.map(({ id }) => id));
      before = stored;
    }
    this.tell(news);
  }

  /** Those that came before the store was ready get their numbers now. */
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

  // Looking up

  private peekBy(key: number, cgid: string, keyBy: KeyBy): ChatMessage | undefined {
    const id = keyBy === "id" ? key : this.unionIdMap.get(`${cgid}@${key}`);
    return id === undefined ? undefined : this.peekCacheItem(id);
  }

  /** The message from memory. One that isn't there is looked for in the database, and subscribers hear. */
  getMessage(key: number, cgid = "", keyBy: KeyBy = "id"): ChatMessage | undefined {
    const message = this.peekBy(key, cgid, keyBy);
    if (message) message.lastAccessTime = Date.now();
    else if (key && this.isDownloading) this.want([key], cgid, keyBy);
    else if (key) this.readSaved(key, cgid, keyBy);
    return message;
  }

  /** Looks into the database once, however often the message is drawn. */
  private readSaved(key: number, cgid: string, keyBy: KeyBy): void {
    const name = nameKey(key, cgid, keyBy);
    if (this.nowhere.has(name) || this.notSaved.has(name)) return;
    this.notSaved.add(name);
    this.getMessagesFromDatabase(cgid, [key], keyBy).then((found) => {
      if (found && found.length > 0) this.notSaved.delete(name);
    }, console.error);
  }

  /** Aligned with the keys. What is missing is loaded and subscribers hear of it. */
  getMessages(
    keys: readonly number[],
    cgid = "",
    keyBy: KeyBy = "id",
  ): (ChatMessage | undefined)[] {
    const messages = keys.map((key) => this.peekBy(key, cgid, keyBy));
    const missing = keys.filter((key, place) => key && !messages[place]);
    if (missing.length > 0) this.want(missing, cgid, keyBy);
    return messages;
  }

  private want(keys: readonly number[], cgid: string, keyBy: KeyBy): void {
    const unknown = keys.filter((key) => !this.nowhere.has(nameKey(key, cgid, keyBy)));
    if (unknown.length === 0) return;
    const wanted = this.wanted[keyBy].get(cgid) ?? new Set();
    for (const key of unknown) wanted.add(key);
    this.wanted[keyBy].set(cgid, wanted);
    if (!this.isDownloading) this.loadAction.do();
  }

  private async loadWanted(): Promise<void> {
    for (const keyBy of ["id", "index"] as const) {
      const byChat = [...this.wanted[keyBy]];
      this.wanted[keyBy].clear();
      byChat.sort(([a], [b]) => Number(isChatOpened(b)) - Number(isChatOpened(a)));
      for (const [cgid, keys] of byChat) await this.asyncGetMessages(cgid, [...keys], keyBy);
    }
  }

  async asyncGetMessage(
    cgid: string,
    key: number,
    keyBy: KeyBy = "id",
  ): Promise<ChatMessage | null | undefined> {
    if (!key) return null;
    const [message] = await this.asyncGetMessages(cgid, [key], keyBy);
    return message;
  }

  /** Aligned with the keys: from memory, else from the database, else from the server. */
  async asyncGetMessages(
    cgid: string,
    keys: readonly number[],
    keyBy: KeyBy = "id",
    options: LookUpOptions = {},
  ): Promise<(ChatMessage | undefined)[]> {
    const found = new Map<number, ChatMessage>();
    const add = (messages: readonly ChatMessage[] = []) => {
      for (const message of messages) found.set(message[keyBy], message);
    };
    const findMissing = () => keys.filter((key) => key && !found.has(key));
    add(keys.map((key) => this.peekBy(key, cgid, keyBy)).filter(isFound));
    const unread = findMissing();
    if (unread.length > 0) add(await this.getMessagesFromDatabase(cgid, unread, keyBy));
    const unknown = findMissing().filter(
      (key) => !isLocalMessageID(key) && !this.nowhere.has(nameKey(key, cgid, keyBy)),
    );
    if (unknown.length > 0 && cgid) {
      const { nowhere } = this;
      const fetched = await this.getMessagesFromRemote(cgid, unknown, { ...options, keyBy });
      add(fetched);
      // The server has answered, and what it has left out it doesn't have.
      const missing = fetched ? unknown.filter((key) => !found.has(key)) : [];
      for (const key of missing) nowhere.add(nameKey(key, cgid, keyBy));
    }
    return keys.map((key) => found.get(key));
  }

  /** Nothing when another account has logged in meanwhile. */
  async getMessagesFromDatabase(
    cgid: string,
    keys: readonly number[],
    keyBy: KeyBy = "id",
  ): Promise<ChatMessage[] | undefined> {
    // Those are read by pages only.
    if (cgid === NOTIFICATION_CHAT_GID) return [];
    const { identify } = this;
    let rows: readonly StoredRow[];
    try {
      rows =
        keyBy === "id"
          ? await readRowsByID(keys)
          : await readRowsByUnionID(keys.map((key) => `${cgid}@${key}`));
    } catch (error) {
      console.warn(`${keys.length} messages could not be read from the database.`, error);
      return [];
    }
    if (identify !== this.identify) return undefined;
    const known = rows.map(({ id }) => this.peekCacheItem(Number(id)));
    const read = this.store(
      rows.filter((_, place) => !known[place]),
      { putToDatabase: false },
    );
    return [...known.filter(isFound), ...(read ?? [])];
  }

  /** Nothing when the server could not be asked. */
  async getMessagesFromRemote(
    cgid: string,
    keys: readonly number[],
    { skipChatFilter = false, keyBy = "id", failOnError = false }: LookUpOptions = {},
  ): Promise<ChatMessage[] | undefined> {
    const isByIndex = keyBy === "index";
    if (isByIndex && cgid === NOTIFICATION_CHAT_GID) return [];
    const { identify } = this;
    const namesChat = getCurrentUser()?.isVersionSupport(VersionSupport.messageGetListWithGid);
    const method = isByIndex ? "messageGetListByIndexes" : "messageGetList";
    let records: readonly RawValues[];
    try {
      const params = namesChat ? [cgid, keys] : [keys];
      records = toRecords(await socket.sendAndListen({ method, params }));
    } catch (error) {
      if (failOnError) throw error;
      logFailure("fetch messages Error", error, [cgid, keys]);
      return undefined;
    }
    if (identify !== this.identify) return undefined;
    if (!chatsStore.getChat(cgid)) return readRows(records);
    return this.store(records, { skipChatFilter }) ?? [];
  }

  /** The server has said that it doesn't have this message. */
  isNowhere(cgid: string, index: number): boolean {
    return this.nowhere.has(nameKey(index, cgid, "index"));
  }

  // Pages

  fetchChatMessagesByPage(cgid: string, options?: FetchPageOptions): Promise<ChatMessagePage> {
    return fetchMessagesByPage(this, cgid, options);
  }

  loadNotificationsByPage(pager?: PagerInput, reverse = true): Promise<ChatMessagePage> {
    return loadNotificationsByPage(this, pager, reverse);
  }

  // Who uses what

  /** Messages for which this holds are never forgotten. */
  keepWhile(isUsed: (message: ChatMessage) => boolean): void {
    this.usedElsewhere.push(isUsed);
  }

  /** Drops messages from memory that no chat shows and nobody has subscribed. They can be had again. */
  forgetUnused(ids: Iterable<number>): void {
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
      if (this.usedElsewhere.some((isUsed) => isUsed(message))) continue;
      this.deleteCacheItem(id);
      this.unionIdMap.delete(message.unionId);
    }
  }

  /** The listener gets views of the messages that changed, of those with these indexes. */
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

  /** The listener gets the rows of every write, once they are in the database. */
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

  // While a whole history comes in

  beginDownload(): void {
    clearTimeout(this.downloadEnd);
    this.isDownloading = true;
  }

  /** What views have asked for meanwhile is loaded now. */
  endDownload(): void {
    clearTimeout(this.downloadEnd);
    this.downloadEnd = setTimeout(() => {
      this.isDownloading = false;
      this.loadAction.do();
    }, AFTER_HISTORY);
  }
}

const isFound = <T>(value: T | null | undefined): value is T => Boolean(value);

const nameKey = (key: number, cgid: string, keyBy: KeyBy): string =>
  keyBy === "id" ? `${key}` : `${cgid}@${key}`;

function groupByChat(messages: readonly ChatMessage[]): ReadonlyMap<string, ChatMessage[]> {
  const groups = new Map<string, ChatMessage[]>();
  for (const message of messages) {
    const group = groups.get(message.cgid);
    if (group) group.push(message);
    else groups.set(message.cgid, [message]);
  }
  return groups;
}

function logFailure(what: string, error: unknown, about: unknown): void {
  console.collapse("STORE.ChatMessage", "redBg", what, "redPale");
  console.log("about", about);
  console.log("error", error);
  console.groupEnd();
}

/** A message of a chat that the user isn't in, or no longer, is none of theirs. */
const belongsToChat = ({ cgid }: ChatMessage): boolean => {
  const chat = chatsStore.getChat(cgid);
  return Boolean(chat) && !chat?.isDeleted;
};

export const chatMessagesStore = new ChatMessagesStore();
export default chatMessagesStore;

setCallbackOnInitedDatabase((identify) => chatMessagesStore.open(identify));
onUserLogout(() => {
  chatMessagesStore.endConnection();
  return chatMessagesStore.unsaved.flush();
});
flushOnLeave(chatMessagesStore.unsaved);
chatsStore.subscribeChatsReadyEvent(() => chatMessagesStore.catchUp.run());
onStartFetchingHistory(() => chatMessagesStore.beginDownload());
onFinishFetchingHistory(() => chatMessagesStore.endDownload());

const viewsOf = (messages: readonly (ChatMessage | undefined)[]) =>
  messages.map((message) => message?.proxy);

const extensionOperations: Readonly<Record<string, NonNullable<ExtensionAPI["func"]>>> = {
  getMessage: (id: number) => chatMessagesStore.getMessage(id)?.proxy,
  getMessages: (ids: readonly number[], cgid?: string) =>
    viewsOf(chatMessagesStore.getMessages(ids, cgid)),
  subscribeMessages: (ids: number | readonly number[], listener: (changed: unknown) => unknown) =>
    typeof ids === "number"
      ? chatMessagesStore.subscribe(ids, ({ proxy }) => listener(proxy))
      : chatMessagesStore.subscribe(ids, (messages) => listener(viewsOf(messages))),
  subscribeAnyMessages: (listener: (changed: unknown) => unknown) =>
    chatMessagesStore.subscribeAny((messages) => listener(viewsOf(messages))),
  unsubscribeMessages: (id: ChannelSubscriptionId) => chatMessagesStore.unsubscribe(id),
};
for (const [name, func] of Object.entries(extensionOperations)) {
  registerExtensionAPI({ name: `im.${name}`, level: 3, func });
}

/** For the developer console. */
Object.assign(globalThis, { $chatMessagesStore: chatMessagesStore });
