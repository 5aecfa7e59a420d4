/** What has come to a chat, what of it is shown, and how far the user has read. */
import type { RawValues } from "@/core/db/entity";
import type { Bulletin, ChatMessage, PlainMessage } from "@/core/im/chat-message";
import { getLastLocalNotification } from "@/core/im/chat-message/local-notifications";
import { getCurrentUser } from "@/core/profile";
import { addIndexes, closeGaps, listMissed } from "./index-list";
import {
  type LatestMessagesOptions,
  type LatestMessagesUpdate,
  readLatestMessages,
} from "./latest-messages";
import { ChatRecord } from "./record";

export class ReadableChat extends ChatRecord {
  private shownIndexes: readonly number[] = [];
  /** Unread indexes that count as read: recalled, or meant for others. */
  private readonly passedOver = new Set<number>();

  constructor(values: RawValues | null | undefined, entityType: string) {
    super(values, entityType);
    const { latestMessageIndexes } = this.$;
    Reflect.deleteProperty(this.$, "latestMessageIndexes");
    if (Array.isArray(latestMessageIndexes)) this.shownIndexes = latestMessageIndexes;
    const { lastMessageIndex } = this;
    if (this.shownIndexes.length === 0 && lastMessageIndex) this.shownIndexes = [lastMessageIndex];
  }

  // The newest message, and how far the user has read

  get lastMessageInfo(): PlainMessage | null {
    const info = this.$get("lastMessageInfo") ?? null;
    const identify = this.isBot ? getCurrentUser()?.identify : undefined;
    const notification = identify ? getLastLocalNotification(identify) : undefined;
    return notification && (!info || info.index < notification.index) ? notification : info;
  }

  set lastMessageInfo(info: PlainMessage | RawValues | null) {
    this.$set("lastMessageInfo", info);
  }

  get lastMessageIndex(): number {
    return this.lastMessageInfo?.index ?? 0;
  }

  get lastReadMessageIndex(): number {
    return this.$get("lastReadMessageIndex");
  }

  /** Moves the read mark forward, never beyond the newest message; says whether it moved. */
  setLastReadMessageIndex(index: number, force = false): boolean {
    const isAhead = index > this.lastReadMessageIndex && index <= this.lastMessageIndex;
    if (!force && !isAhead) return false;
    this.$set("lastReadMessageIndex", index);
    for (const passed of this.passedOver) if (passed <= index) this.passedOver.delete(passed);
    return true;
  }

  /** Counted, not listed: it costs the same for one unread message and for a hundred thousand. */
  get unreadMessagesCount(): number {
    if (!this.countsByIndex) return this.unreadShownIndexes.length;
    return this.lastMessageIndex - this.lastReadMessageIndex - this.passedOver.size;
  }

  get hasUnreadMessages(): boolean {
    return this.unreadMessagesCount > 0;
  }

  isUnreadMessage(index: number): boolean {
    // Asked for each message in the page at each change of its chat: most have been read.
    if (!(index > this.lastReadMessageIndex)) return false;
    if (!this.countsByIndex) return this.unreadShownIndexes.includes(index);
    return index <= this.lastMessageIndex && !this.passedOver.has(index);
  }

  /** The newest unread index; 0 when all is read. */
  get newestUnreadMessageIndex(): number {
    if (!this.countsByIndex) return this.unreadShownIndexes.at(-1) ?? 0;
    let index = this.lastMessageIndex;
    while (this.passedOver.has(index)) index--;
    return index > this.lastReadMessageIndex ? index : 0;
  }

  /** Made anew at each call and as long as there are unread messages: ask `isUnreadMessage` instead. */
  get unreadMessageIndexes(): Set<number> {
    if (!this.countsByIndex) return new Set(this.unreadShownIndexes);
    const indexes = new Set<number>();
    for (let index = this.lastReadMessageIndex + 1; index <= this.lastMessageIndex; index++) {
      if (!this.passedOver.has(index)) indexes.add(index);
    }
    return indexes;
  }

  /** Notifications in a bot chat have fractional indexes, which can't be counted. */
  private get countsByIndex(): boolean {
    const { lastMessageIndex: last, lastReadMessageIndex: read } = this;
    return last > read && Number.isInteger(last) && Number.isInteger(read);
  }

  private get unreadShownIndexes(): readonly number[] {
    const { lastReadMessageIndex } = this;
    return this.isBot ? this.shownIndexes.filter((index) => index > lastReadMessageIndex) : [];
  }

  /** Marks all as read; says whether there was anything. */
  muteUnreadMessages(): boolean {
    this.fileSavedNoticeCount = 0;
    return this.setLastReadMessageIndex(this.lastMessageIndex);
  }

  // Messages

  /** Ids of unsent messages, by their gids. */
  get localMessages(): Readonly<Record<string, number>> {
    return this.$get("localMessages") ?? {};
  }

  get localMessagesList(): number[] {
    return Object.values(this.localMessages).sort((a, b) => a - b);
  }

  /** The indexes that the chat's message list shows, rising. */
  get latestMessageIndexes(): readonly number[] {
    return this.shownIndexes;
  }

  /** Takes over messages that came, were written here or were loaded, and tells what that changed. */
  setLatestMessages(
    messages: readonly ChatMessage[],
    options: LatestMessagesOptions = {},
  ): LatestMessagesUpdate {
    const batch = readLatestMessages(this, messages, options);
    const { newest, readIndex, report } = batch;
    const updated: string[] = [];
    if (report.localMessagesChanged) {
      this.$set("localMessages", report.localMessages);
      updated.push("localMessages");
    }
    const lastIndexBefore = this.lastMessageIndex;
    if (newest) {
      this.lastMessageInfo = newest;
      updated.push("lastMessageInfo");
    }
    const lastReadChanged = this.setLastReadMessageIndex(readIndex);
    for (const index of batch.passedOver) {
      if (index > this.lastReadMessageIndex) this.passedOver.add(index);
    }
    const frozenCanceled = this.frozen && this.lastMessageIndex > lastIndexBefore;
    if (frozenCanceled) this.frozen = false;
    const latestMessagesUpdated = this.showIndexes(batch.indexes);
    if (report.bulletins.length > 0 && this.addBulletins(report.bulletins) > 0) {
      updated.push("bulletins");
    }
    return {
      ...report,
      updated: updated.length > 0 && updated,
      lastReadChanged,
      frozenCanceled,
      latestMessagesUpdated,
    };
  }

  /**
   * Adds indexes to those shown, but none from before the list: an old message that was edited or
   * looked up would drag along all that came after it.
   */
  private showIndexes(indexes: readonly number[]): boolean {
    const before = this.shownIndexes;
    const [first = 0] = before;
    // Or the hole would cut off what somebody reads who has scrolled back.
    const missed = listMissed(before, this.lastMessageIndex);
    this.shownIndexes = addIndexes(
      before,
      indexes.filter((index) => index >= first).concat(missed),
    );
    this.checkLatestMessageIndexes();
    return this.shownIndexes !== before;
  }

  /** Shows older messages too, once they were loaded; without a hole before those shown. */
  showOlder(indexes: readonly number[]): void {
    const [first = 0] = this.shownIndexes;
    if ((indexes.at(-1) ?? 0) < Math.floor(first) - 1) return;
    this.shownIndexes = addIndexes(indexes, this.shownIndexes);
  }

  /** Closes holes in what is shown. */
  checkLatestMessageIndexes(before?: number): void {
    this.shownIndexes = closeGaps(this.shownIndexes, this.lastMessageIndex, before);
  }

  shrinkMessageIndexList(max = 100): void {
    if (this.shownIndexes.length > max) this.shownIndexes = this.shownIndexes.slice(-max);
  }

  /** Takes over what only memory holds of the same chat: what is shown, read, typed and unsent. */
  carryOver(old: ReadableChat): void {
    this.draft = old.draft;
    this.fileSavedNoticeCount = old.fileSavedNoticeCount;
    this.seenMessageIndex = old.seenMessageIndex;
    this.shownIndexes = old.shownIndexes;
    if (this.name === old.name) this.pinyin = old.pinyin;
    this.$set("localMessages", old.localMessages);
    for (const index of old.passedOver) {
      if (index > this.lastReadMessageIndex) this.passedOver.add(index);
    }
    const { lastMessageIndex } = this;
    if (lastMessageIndex > 0) this.showIndexes([lastMessageIndex]);
  }

  // Announcements

  get bulletins(): readonly Bulletin[] {
    return this.$get("bulletins");
  }

  /** The announcement in force with the highest id. */
  get lastBulletinInfo(): Bulletin | null {
    const { bulletins } = this;
    if (bulletins.length === 0) return null;
    const now = serverNow();
    const kept = bulletins.filter(({ expiration }) => expiration >= now);
    if (kept.length < bulletins.length) this.$set("bulletins", kept);
    return kept.reduce<Bulletin | null>(
      (best, bulletin) => (best && best.id > bulletin.id ? best : bulletin),
      null,
    );
  }

  /** How many were new or got another end. */
  addBulletins(added: Bulletin | readonly Bulletin[]): number {
    const now = serverNow();
    const bulletins = this.bulletins.filter(({ expiration }) => expiration > now);
    let changes = 0;
    for (const bulletin of [added].flat() as readonly Bulletin[]) {
      const place = bulletins.findIndex(({ id }) => id === bulletin.id);
      if (place < 0 ? bulletin.expiration < now : isSameEnd(bulletins[place], bulletin)) continue;
      bulletins.splice(place < 0 ? bulletins.length : place, 1, bulletin);
      changes++;
    }
    this.$set("bulletins", bulletins);
    return changes;
  }
}

const isSameEnd = (known: Bulletin | undefined, { expiration }: Bulletin): boolean =>
  known?.expiration === expiration;

/** Ends are set by the server's clock: this machine's may be slow. */
const serverNow = (): number => getCurrentUser()?.serverNowTime ?? Date.now();
