/** How the list that the server sends after each login becomes the chats of the store. */
import { db } from "@/core/db";
import type { RawValues } from "@/core/db/entity";
import type { WriteQueue } from "@/core/db/write-queue";
import { Chat } from "@/core/im/chat";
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

/** So many chats are read at once; then whoever types has a turn. */
const SLICE = 200;
/** More than any column shows. */
const FIRST = 60;

const CHATS_READY = Symbol("chats-ready");

type Values = readonly RawValues[];
type Listed = RawValues & { readonly gid: string };

const hasGid = (values: RawValues): values is Listed =>
  typeof values.gid === "string" && values.gid !== "";

/** One-to-one chats may come without a gid, which their members make. */
function withGid(values: RawValues): Listed | never[] {
  if (hasGid(values)) return values;
  if (values.gid) return { ...values, gid: String(values.gid) };
  try {
    return { ...values, gid: new Chat(values).gid };
  } catch (error) {
    console.warn("A listed chat can't be read and is left out.", error);
    return [];
  }
}

const idOfLastMessage = ({ lastMessageInfo }: RawValues): number =>
  isRecord(lastMessageInfo) ? Number(lastMessageInfo.id) || 0 : 0;

/** Of a long list, those that the column of chats shows come first. */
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
  abstract readonly unsaved: WriteQueue<string, Chat>;
  protected readonly unread = new UnreadChats();
  private ready = false;
  /** As they were saved, until the server's list has come. */
  private rows = new Map<string, RawValues>();
  /** Chats of the server's list that were not read yet. Whoever asks for one gets it all the same. */
  private readonly waiting = new Map<string, Listed>();
  private readonly readyChannel = new EventChannel();
  /** Changes with every list, and with every connection. */
  private latestList = Symbol("list");

  protected abstract reportRead(chat: Chat): void;
  protected abstract announceUnread(always?: boolean): void;

  /** The server's list has come since this account's database was opened. */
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

  /** The same account keeps its chats: the next list is merged with them. */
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
      // At once, or the next user's chats of the same gids would keep the faces of these.
      this.channel.publishNow(before);
    }
    return isOther;
  }

  /** Reads what was saved before the server's list can come, so that both become one in one step. */
  async open(identify: string): Promise<void> {
    if (!this.reset(identify)) return;
    try {
      const rows = (await db.chats?.toArray()) ?? [];
      if (identify !== this.identify) return;
      this.rows = new Map(rows.map((row) => [String(row.gid), row]));
    } catch (error) {
      console.error("The saved chats can't be read; the server's list has to do.", error);
    }
  }

  subscribeChatsReadyEvent(listener: () => unknown): ChannelSubscriptionId {
    return this.readyChannel.subscribe(CHATS_READY, listener);
  }

  unsubscribeChatsReadyEvent(id: ChannelSubscriptionId): boolean {
    return this.readyChannel.unsubscribe(id);
  }

  /** Writes all chats again. */
  saveAll(): void {
    for (const gid of this.waiting.keys()) this.readWaiting(gid);
    for (const chat of this.all) this.unsaved.add(chat.gid, chat);
  }

  /**
   * Takes over the list that the server sends after each login. It is complete: what it lacks is
   * gone, but for chats that so far exist only here and hold something unsent. Of a long list, those on
   * the screen come first.
   *
   * @param takeSlice gets what the server has sent of each chat, once that is in the store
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
        // Somebody read it here while the server could not be told.
        const told = Number(values.lastReadMessageIndex ?? Number.POSITIVE_INFINITY);
        if (chat && Math.floor(chat.lastReadMessageIndex) > told) behind.push(chat);
        return chat ?? [];
      });
      takeSlice(slice);
      return chats;
    };
    const isLong = all.length > SLICE;
    /** Lets others have their turn, too. Nothing of an outdated list is taken. */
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
    for (const chat of behind) this.reportRead(chat);
  }

  abstract getChat(gid: string): Chat | null | undefined;

  /** Caches a listed chat, merged with what was saved or held of it. */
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
      console.warn("A listed chat can't be read and is left out.", error);
    }
  }

  private leaveUnlisted(gid: string): void {
    const chat = super.peekCacheItem(gid);
    if (!chat) return;
    const { isLocal, localMessagesList, draft } = chat;
    // A colleague who has just been found, for example.
    const isShown = this.channel.getSubscription(gid) !== undefined || isChatOpened(gid);
    if (isLocal && (localMessagesList.length > 0 || draft || isShown)) return;
    // Whoever still shows the chat sees that the user is no longer in it.
    chat.isDeleted = true;
    this.deleteCacheItem(gid);
    this.unsaved.add(gid, chat);
    this.channel.publish(chat);
  }

  /** Saved chats that the server no longer lists. */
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
