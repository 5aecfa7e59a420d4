/** The messages that each chat's view shows, and whether older ones can be loaded. */
import { onInitedDatabase } from "@/core/db";
import { DataStore } from "@/core/db/datastore";
import { asStop, type Stop } from "@/core/events";
import type { Chat, LatestMessagesUpdate } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { getLocalNotificationIndexes } from "@/core/im/chat-message/local-notifications";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { isChatOpened } from "@/core/im/opened-chat";
import { delay } from "@/utils/delay";
import { isDiffList } from "@/utils/list-helper";
import { LoadTurns } from "./load-turns";

const PUBLISH = { pause: 50, longestWait: 250 };
const WINDOW = 20;
const DEFAULT_LIMIT = 100;
/** Maximum number of attempts to load older messages if none are found. */
const EMPTY_WINDOWS = 5;

export interface ChatMessagesListItem {
  readonly cgid: string;
  /** Ascending indexes. Fractional ones belong to notifications in the bot chat. */
  readonly list: readonly number[];
  /**
   * Ids of unsent messages, which are shown below all others. They are updated together with the
   * list.
   */
  readonly localMessages: readonly number[];
  readonly canLoadMore: boolean;
  readonly loading: boolean;
}

export interface LoadMessagesOptions {
  readonly length?: number;
  /** Loads older messages. Default: true. */
  readonly reverse?: boolean;
}

/** Returns the indexes to load, beginning with the given one. */
export function planWindow(
  fromIndex: number,
  { length = WINDOW, reverse = true }: LoadMessagesOptions,
  { last, between = [] }: { readonly last: number; readonly between?: readonly number[] },
): number[] {
  const step = reverse ? -1 : 1;
  const whole = Array.from({ length }, (_, place) => Math.floor(fromIndex) + step * place);
  // Include the notifications that follow the message.
  const end = Number.isInteger(fromIndex) ? fromIndex + 1 : fromIndex;
  const isNear = (index: number): boolean =>
    reverse
      ? index > fromIndex - length - 1 && index < end
      : index > fromIndex && index < fromIndex + length + 1;
  return [...whole.filter((index) => index >= 1 && index <= last), ...between.filter(isNear)]
    .sort((a, b) => step * (a - b))
    .slice(0, length);
}

const turns = new LoadTurns();

/** Loads consecutive messages, in the order of their indexes. Missing ones are undefined. */
export async function loadMessages(
  cgid: string,
  fromIndex: number,
  options: LoadMessagesOptions = {},
): Promise<(ChatMessage | undefined)[] | undefined> {
  if (fromIndex > 0) return loadIndexes(cgid, planLoad(cgid, fromIndex, options));
  console.error("fromIndex <= 0, fromIndex: ", fromIndex);
  return undefined;
}

/** Returns the indexes of notifications that are shown between the messages of a chat. */
function listNotifications(chat: Chat | undefined): readonly number[] {
  const { identify } = chatMessagesStore;
  return chat?.isBot && identify ? getLocalNotificationIndexes(identify) : [];
}

function planLoad(cgid: string, fromIndex: number, options: LoadMessagesOptions): number[] {
  const chat = chatsStore.peekCacheItem(cgid);
  const last = chat?.lastMessageIndex || Number.POSITIVE_INFINITY;
  return planWindow(fromIndex, options, { last, between: listNotifications(chat) });
}

/** Returns where to go on loading before an index. Notifications may lie between two messages. */
const placeBefore = (index: number): number => (Number.isInteger(index) ? index - 1 : index);

const loadIndexes = (
  cgid: string,
  indexes: readonly number[],
): Promise<(ChatMessage | undefined)[]> =>
  turns.run(cgid, isChatOpened(cgid), () =>
    chatMessagesStore.asyncGetMessages(cgid, indexes, "index"),
  );

/** Maximum delay in milliseconds for loading quoted messages together with their replies. */
const QUOTE_PATIENCE = 300;

/** Loads quoted messages, as many levels as are shown by default. */
async function loadQuoted(
  cgid: string,
  messages: readonly (ChatMessage | undefined)[],
  levels = 3,
): Promise<void> {
  const quoted = messages.flatMap((message) => (!message?.retracted && message?.replyTo) || []);
  if (levels === 0 || quoted.length === 0) return;
  await loadQuoted(cgid, await chatMessagesStore.asyncGetMessages(cgid, quoted), levels - 1);
}

/** Notifications can also come before the first message of the bot chat. */
function hasOlder(chat: Chat): boolean {
  const { isNotification, lastMessageIndex, latestMessageIndexes } = chat;
  if (isNotification) return false;
  if (lastMessageIndex >= 1 && !latestMessageIndexes.includes(1)) return true;
  const [first = lastMessageIndex] = latestMessageIndexes;
  return listNotifications(chat).some((index) => index < first);
}

function buildItem(cgid: string, loading: boolean): ChatMessagesListItem {
  const chat = chatsStore.peekCacheItem(cgid);
  const localMessages = chat?.localMessagesList ?? [];
  const isOnServer = chat && (!chat.isLocal || chat.isNotification || chat.isBot);
  if (!isOnServer) return { cgid, list: [], localMessages, canLoadMore: false, loading: false };
  const canLoadMore = hasOlder(chat);
  const list = [...chat.latestMessageIndexes];
  return { cgid, list, localMessages, canLoadMore, loading: canLoadMore && loading };
}

export class ChatMessagesListStore extends DataStore<ChatMessagesListItem, string> {
  private readonly waiting = new Set<string>();
  private readonly loadsOfMore = new Map<string, Promise<boolean>>();

  constructor(identify?: string) {
    super("ChatMessagesList", identify, {
      key: "cgid",
      channelDelayTime: PUBLISH.pause,
      channelLongestWait: PUBLISH.longestWait,
    });
  }

  override reset(identify: string): boolean {
    this.waiting.clear();
    return super.reset(identify);
  }

  /** Returns the list to render. The first call loads the newest messages. */
  getList(cgid: string): ChatMessagesListItem {
    const known = this.peekCacheItem(cgid);
    if (known) {
      if (known.loading && isChatOpened(cgid)) turns.hurry(cgid);
      return known;
    }
    const item = buildItem(cgid, true);
    this.store(item, { skipPublish: true });
    if (chatsStore.isReady) this.loadNewest(cgid);
    else this.waiting.add(cgid);
    return item;
  }

  private loadNewest(cgid: string): void {
    const chat = chatsStore.peekCacheItem(cgid);
    const { lastMessageIndex = 0 } = chat ?? {};
    if (!chat || lastMessageIndex === 0 || chat.latestMessageIndexes.length >= WINDOW) {
      this.setLoading(cgid, false);
      return;
    }
    this.loadWindow(cgid, Math.ceil(lastMessageIndex), WINDOW)
      .catch((error: unknown) => console.warn("The newest messages could not be loaded.", error))
      .finally(() => this.setLoading(cgid, false));
  }

  /**
   * Updates the lists of chats. A list only changes if its chat shows a message that the list
   * doesn't contain. Otherwise messages to which the user has scrolled back would disappear.
   */
  update(
    cgids: string | readonly string[] = this.allKeys,
    loading?: boolean,
    isUrgent = false,
  ): ChatMessagesListItem[] {
    const changed: ChatMessagesListItem[] = [];
    const items = [cgids].flat().map((cgid) => {
      const known = this.peekCacheItem(cgid);
      const fresh = buildItem(cgid, loading ?? known?.loading ?? false);
      const item = known ? chooseItem(known, fresh) : fresh;
      if (item !== known) changed.push(item);
      return item;
    });
    this.put(changed, isUrgent);
    return items;
  }

  private put(items: readonly ChatMessagesListItem[], isUrgent: boolean): void {
    if (items.length === 0) return;
    this.store(items, { skipPublish: isUrgent });
    if (isUrgent) this.channel.publishNow(items);
  }

  /** Updates the loading state when a request begins or ends, even if it has failed. */
  private setLoading(cgid: string, isLoading: boolean): void {
    // Update the open chat without the usual delay.
    const isUrgent = isChatOpened(cgid);
    const [item] = this.update(cgid, isLoading, isUrgent);
    if (!item) return;
    const { canLoadMore, loading } = buildItem(cgid, isLoading);
    if (item.loading === loading && item.canLoadMore === canLoadMore) return;
    this.put([{ ...item, canLoadMore, loading }], isUrgent);
  }

  /** Loads older messages. Returns false if there are none or the chat isn't available. */
  loadMoreList(cgid: string, length = WINDOW): Promise<boolean> {
    const running = this.loadsOfMore.get(cgid);
    if (running) return running;
    const load = this.loadOlder(cgid, length).finally(() => this.loadsOfMore.delete(cgid));
    this.loadsOfMore.set(cgid, load);
    return load;
  }

  private async loadOlder(cgid: string, length: number): Promise<boolean> {
    const chat = chatsStore.peekCacheItem(cgid);
    const why = chatsStore.isReady ? "Cannot found the chat" : "chatsStore is not ready";
    if (!chatsStore.isReady || !chat) {
      console.warn(`Load more list for chat ${cgid} failed`, why);
      return false;
    }
    if (chat.isLocal && !chat.isBot) return false;
    // The chat's list may have been shortened while its view still shows the messages.
    chat.showOlder(this.peekCacheItem(cgid)?.list ?? []);
    const [first = chat.lastMessageIndex] = chat.latestMessageIndexes;
    if (first <= 1 && !hasOlder(chat)) return false;
    this.setLoading(cgid, true);
    try {
      await this.loadWindow(cgid, placeBefore(first), length);
    } catch (error) {
      console.error("load more Error", error);
    }
    this.setLoading(cgid, false);
    return true;
  }

  /** Loads older messages until at least one is found, and adds them to the chat's list. */
  private async loadWindow(cgid: string, fromIndex: number, length: number): Promise<void> {
    let start = fromIndex;
    for (let step = 0; step < EMPTY_WINDOWS; step++) {
      const indexes = planLoad(cgid, start, { length });
      const lowest = indexes.at(-1);
      if (lowest === undefined) return;
      const messages = await loadIndexes(cgid, indexes);
      const quoted = loadQuoted(cgid, messages).catch((error: unknown) =>
        console.warn("Quoted messages can't be loaded.", error),
      );
      await Promise.race([quoted, delay(QUOTE_PATIENCE)]);
      // Messages whose request has failed are loaded the next time.
      const isKnown = (index: number, place: number): boolean =>
        messages[place] !== undefined || chatMessagesStore.isNowhere(cgid, index);
      const unknown = indexes.findIndex((index, place) => !isKnown(index, place));
      const chat = chatsStore.peekCacheItem(cgid);
      chat?.showOlder((unknown < 0 ? indexes : indexes.slice(0, unknown)).toReversed());
      if (chat) chatsStore.store(chat, { putToDatabase: false });
      if (unknown >= 0 || messages.some(Boolean)) return;
      start = placeBefore(lowest);
    }
  }

  /** Removes the oldest messages of a long list. */
  shrinkList(cgid: string, limit = DEFAULT_LIMIT): void {
    const item = this.peekCacheItem(cgid);
    if (!item || item.list.length <= limit) return;
    const chat = chatsStore.peekCacheItem(cgid);
    if (chat) {
      // The chat must be shortened, too. Otherwise the next update would restore the list.
      chat.shrinkMessageIndexList(Math.min(limit, DEFAULT_LIMIT));
      chatsStore.store(chat, { putToDatabase: false });
    }
    const canLoadMore = chat ? hasOlder(chat) : false;
    this.store({ ...item, list: item.list.slice(-limit), canLoadMore });
  }

  /** Updates the list after messages of its chat were stored. */
  followMessages(chat: Chat, update: LatestMessagesUpdate, isUrgent: boolean): void {
    if (chat.isDeleted || !chat.isVisible()) return;
    const { gid } = chat;
    const { latestMessagesUpdated, localMessagesChanged, newUnread, newMessages } = update;
    const hasNews = newUnread.length > 0 || newMessages.length > 0;
    if (this.hasCacheItem(gid)) {
      if (hasNews || latestMessagesUpdated || localMessagesChanged) {
        this.update(gid, undefined, isUrgent);
      }
      // Preload: the user will probably open this chat next.
    } else if (hasNews) this.getList(gid);
  }

  /** Updates the lists of chats that the server has sent again. */
  followChats(chats: readonly Chat[]): void {
    const behind = chats.filter((chat) => {
      const item = this.peekCacheItem(chat.gid);
      if (!item) return false;
      const last = chat.latestMessageIndexes.at(-1) ?? 0;
      return last > (item.list.at(-1) ?? 0) || (item.canLoadMore && !hasOlder(chat));
    });
    if (behind.length > 0) this.update(behind.map(({ gid }) => gid));
  }

  followReadyChats(): void {
    const cgids = new Set(this.waiting);
    this.waiting.clear();
    // The open chat may have failed to load while the connection was lost.
    for (const { cgid, list, canLoadMore } of this.all) {
      if (canLoadMore && list.length < WINDOW && isChatOpened(cgid)) cgids.add(cgid);
    }
    for (const cgid of cgids) {
      this.setLoading(cgid, true);
      this.loadNewest(cgid);
    }
  }

  isShown({ cgid, index }: ChatMessage): boolean {
    return this.peekCacheItem(cgid)?.list.includes(index) ?? false;
  }
}

function chooseItem(
  known: ChatMessagesListItem,
  fresh: ChatMessagesListItem,
): ChatMessagesListItem {
  if (Number(fresh.list.at(-1)) > (known.list.at(-1) ?? 0)) return fresh;
  if (Number(fresh.list[0]) < Number(known.list[0])) return fresh;
  const shown = new Set(known.list);
  if (fresh.list.some((index) => !shown.has(index))) return fresh;
  const { localMessages } = fresh;
  return isDiffList(known.localMessages, localMessages) ? { ...known, localMessages } : known;
}

export const chatMessagesListStore = new ChatMessagesListStore();
export default chatMessagesListStore;

/** Updates the lists when chats or messages change. */
export function startChatMessagesListStore(): Stop {
  const ready = chatsStore.subscribeChatsReadyEvent(() => chatMessagesListStore.followReadyChats());
  const chats = chatsStore.subscribeAny((changed) => chatMessagesListStore.followChats(changed));
  return asStop(
    () => chatsStore.unsubscribeChatsReadyEvent(ready),
    () => chatsStore.unsubscribe(chats),
    onInitedDatabase((identify) => chatMessagesListStore.reset(identify)),
    chatMessagesStore.afterStoreChatMessages((chat, update, isUrgent) =>
      chatMessagesListStore.followMessages(chat, update, isUrgent),
    ),
    chatMessagesStore.keepWhile((message) => chatMessagesListStore.isShown(message)),
  );
}

/** For the developer console. */
Object.assign(globalThis, { $chatMessagesListStore: chatMessagesListStore });
