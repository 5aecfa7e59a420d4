/** Stores the chat list that the server sends after each login. */
import { db } from "@/core/db";
import type { RawValues } from "@/core/db/entity";
import { Chat } from "@/core/im/chat";
import { reportRead } from "@/core/im/chats-server-api";
import { getOpenedChat, isChatOpened } from "@/core/im/opened-chat";
import { unsentWords } from "@/core/im/unsent-words";
import { getCurrentUser } from "@/core/profile";
import { delay } from "@/utils/delay";
import { type ChannelSubscriptionId, EventChannel } from "@/utils/event-channel";
import { isRecord } from "@/utils/is-record";
import { isSameValue } from "@/utils/same-value";
import { createChat, listAddedChats } from "./create-chat";
import { mergeChat, readChatRow } from "./merge-chats";
import { ChatQueries } from "./queries";
import { UnreadChats } from "./unread-chats";
import { UnsavedChats } from "./unsaved-chats";

/** Number of chats processed in one task, so that the window stays responsive. */
const SLICE = 200;
/** Size of the first slice. The chat list shows fewer rows than that. */
const FIRST = 60;

const CHATS_READY = Symbol("chats-ready");

type Values = readonly RawValues[];
type Listed = RawValues & { readonly gid: string };

const hasGid = (values: RawValues): values is Listed =>
  typeof values.gid === "string" && values.gid !== "";

/** One-to-one chats may have no gid. It is then created from their members. */
function withGid(values: RawValues): Listed | never[] {
  if (hasGid(values)) return values;
  if (values.gid) return { ...values, gid: String(values.gid) };
  try {
    return { ...values, gid: new Chat(values).gid };
  } catch (error) {
    console.warn("An invalid chat in the server's list is skipped.", error);
    return [];
  }
}

const idOfLastMessage = ({ lastMessageInfo }: RawValues): number =>
  isRecord(lastMessageInfo) ? Number(lastMessageInfo.id) || 0 : 0;

/** Moves the chats that the window shows to the start of a long list. */
function arrange(all: readonly Listed[]): readonly Listed[] {
  if (all.length <= SLICE) return all;
  const opened = getOpenedChat();
  const rank = ({ gid, type, star }: Listed): number =>
    gid === opened ? 2 : Number(type === "system" || Boolean(star));
  return all.toSorted((a, b) => rank(b) - rank(a) || idOfLastMessage(b) - idOfLastMessage(a));
}

function toSlices(all: readonly Listed[]): readonly (readonly Listed[])[] {
  if (all.length <= SLICE) return [all];
  const slices = [all.slice(0, FIRST)];
  for (let start = FIRST; start < all.length; start += SLICE) {
    slices.push(all.slice(start, start + SLICE));
  }
  return slices;
}

export abstract class ListedChats extends ChatQueries {
  readonly unsaved = new UnsavedChats(() => this.identify);
  protected readonly unread = new UnreadChats(() => this.ready);
  private ready = false;
  /** Rows from the database, used until the server's chat list arrives. */
  private rows = new Map<string, RawValues>();
  /** Chats of the server's list that aren't processed yet. A requested chat is processed at once. */
  private readonly waiting = new Map<string, Listed>();
  /** Without a delay, because the first chat and the missed messages wait for it. */
  private readonly readyChannel = new EventChannel({ delayTime: 0 });
  /** Identifies the newest list, to stop processing an older one. */
  private latestList = Symbol("list");

  /** The server's chat list has arrived since this account's database was opened. */
  get isReady(): boolean {
    return this.ready;
  }

  override peekCacheItem(gid: string): Chat | undefined {
    if (this.waiting.has(gid)) this.readWaiting(gid);
    return super.peekCacheItem(gid);
  }

  override hasCacheItem(gid: string): boolean {
    return this.waiting.has(gid) || super.hasCacheItem(gid);
  }

  override deleteCacheItem(gid: string): boolean {
    this.unread.forget(gid);
    return this.waiting.delete(gid) || super.deleteCacheItem(gid);
  }

  /** If the same account logs in again, its chats remain and are merged with the next list. */
  override reset(identify: string): boolean {
    const before = this.all;
    const isOther = super.reset(identify);
    this.ready = false;
    this.latestList = Symbol("list");
    this.readyChannel.clearPublications();
    if (isOther) {
      this.rows.clear();
      this.waiting.clear();
      this.unread.clear();
      // Notify immediately. Otherwise views would keep showing these chats if the next account has
      // chats with the same gids.
      this.channel.publishNow(before);
    }
    return isOther;
  }

  /** Reads the saved chats before the server's list arrives, so that both can be merged. */
  async open(identify: string): Promise<void> {
    if (!this.reset(identify)) return;
    try {
      const rows = (await db.chats?.toArray()) ?? [];
      if (identify !== this.identify) return;
      this.rows = new Map(rows.map((row) => [String(row.gid), row]));
    } catch (error) {
      console.error("The saved chats can't be read. Only the server's list is used.", error);
    }
  }

  subscribeChatsReadyEvent(listener: () => unknown): ChannelSubscriptionId {
    return this.readyChannel.subscribe(CHATS_READY, listener);
  }

  unsubscribeChatsReadyEvent(id: ChannelSubscriptionId): boolean {
    return this.readyChannel.unsubscribe(id);
  }

  /** Reports the number of unread messages. `always` also reports an unchanged one. */
  announceUnread(always = false): void {
    this.unread.announce(always);
  }

  /** Writes all chats to the database again. */
  saveAll(): void {
    for (const gid of this.waiting.keys()) this.readWaiting(gid);
    for (const chat of this.all) this.unsaved.add(chat.gid, chat);
  }

  /**
   * Applies the chat list that the server sends after each login. The list is complete: chats that
   * it doesn't contain are removed, except for local chats with unsent content. A long list is
   * processed in slices, starting with the chats that the window shows.
   *
   * @param takeSlice called with the server's records of each slice after its chats are stored
   */
  async storeChatsFromRemote(
    list: Values,
    takeSlice: (slice: Values) => void = () => {},
  ): Promise<void> {
    const user = getCurrentUser();
    if (!user) return;
    const latest = Symbol("list");
    this.latestList = latest;
    const listed = list.flatMap(withGid);
    const gids = new Set(listed.map(({ gid }) => gid));
    const added = listAddedChats(user)
      .flatMap(withGid)
      .filter(({ gid }) => !gids.has(gid));
    const all = arrange([...listed, ...added]);
    const held = this.allKeys;
    this.waiting.clear();
    for (const values of all) this.waiting.set(values.gid, values);
    const behind: Chat[] = [];
    const take = (slice: readonly Listed[]): readonly Chat[] => {
      const chats = slice.flatMap((values) => {
        const chat = this.peekCacheItem(values.gid);
        // The chat was read here, but the server doesn't know that yet.
        const told = Number(values.lastReadMessageIndex ?? Number.POSITIVE_INFINITY);
        if (chat && Math.floor(chat.lastReadMessageIndex) > told) behind.push(chat);
        return chat ?? [];
      });
      takeSlice(slice);
      return chats;
    };
    const isLong = all.length > SLICE;
    /** Starts a new task. Returns false if a newer list has arrived meanwhile. */
    const hasNextTurn = async (): Promise<boolean> => {
      await delay(0);
      return latest === this.latestList;
    };
    for (const slice of toSlices(all)) {
      if (isLong && !(await hasNextTurn())) return;
      const chats = take(slice);
      if (!isLong || slice[0] !== all[0]) continue;
      if (!(await hasNextTurn())) return;
      this.channel.publishNow(chats);
    }
    const kept = new Set(all.map(({ gid }) => gid));
    for (const gid of held) if (!kept.has(gid)) this.leaveUnlisted(gid);
    this.dropRows();
    this.channel.publish(this.all);
    // Creates one-to-one chats that have a draft, but no message on the server yet.
    for (const gid of unsentWords.drafts.gids) this.getChat(gid);
    this.ready = true;
    this.readyChannel.publish(CHATS_READY);
    this.announceUnread(true);
    for (const chat of behind) reportRead(chat);
  }

  abstract getChat(gid: string): Chat | null | undefined;

  /** Caches a chat of the server's list, merged with the saved and the cached record. */
  private readWaiting(gid: string): void {
    const values = this.waiting.get(gid);
    this.waiting.delete(gid);
    if (!values) return;
    const row = this.rows.get(gid);
    this.rows.delete(gid);
    try {
      const chat = createChat(values);
      const saved = row && readChatRow(row);
      if (saved) mergeChat(chat, values, saved);
      const held = super.peekCacheItem(gid);
      const known = held?.plain() ?? row;
      if (held) {
        mergeChat(chat, values, held);
        chat.carryOver(held);
      }
      this._cache.set(gid, chat);
      this.unread.follow(chat);
      if (!isSameValue(chat.plain(), known)) this.unsaved.add(gid, chat);
    } catch (error) {
      console.warn("An invalid chat in the server's list is skipped.", error);
    }
  }

  private leaveUnlisted(gid: string): void {
    const chat = super.peekCacheItem(gid);
    if (!chat) return;
    const { isLocal, localMessagesList, draft } = chat;
    // For example the chat with a colleague whom the user has just found.
    const isShown = this.channel.getSubscription(gid) !== undefined || isChatOpened(gid);
    if (isLocal && (localMessagesList.length > 0 || draft || isShown)) return;
    // Views that still show the chat are notified that the user is no longer a member.
    chat.isDeleted = true;
    this.deleteCacheItem(gid);
    this.unsaved.add(gid, chat);
    this.channel.publish(chat);
  }

  /** Deletes saved chats that the server no longer lists. */
  private dropRows(): void {
    for (const [gid, row] of this.rows) {
      const chat = readChatRow(row);
      if (!chat || this.hasCacheItem(gid)) continue;
      chat.isDeleted = true;
      this.unsaved.add(gid, chat);
    }
    this.rows.clear();
  }
}
