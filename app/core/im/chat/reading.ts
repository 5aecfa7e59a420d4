/** Shown, unread and unsent messages of a chat. */
import type { RawValues } from "@/core/db/entity";
import type { Bulletin, ChatMessage, PlainMessage } from "@/core/im/chat-message";
import {
  getLastLocalNotification,
  getLocalNotificationIndexes,
} from "@/core/im/chat-message/local-notifications";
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
  /**
   * Indexes after the read position that don't count as unread: recalled messages and those for
   * other members.
   */
  private readonly passedOver = new Set<number>();

  constructor(values: RawValues | null | undefined, entityType: string) {
    super(values, entityType);
    const { latestMessageIndexes } = this.$;
    Reflect.deleteProperty(this.$, "latestMessageIndexes");
    if (Array.isArray(latestMessageIndexes)) this.shownIndexes = latestMessageIndexes;
    const { lastMessageIndex } = this;
    if (this.shownIndexes.length === 0 && lastMessageIndex) this.shownIndexes = [lastMessageIndex];
  }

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

  /**
   * Moves the read position forward, at most to the newest message. Returns whether it has changed.
   */
  setLastReadMessageIndex(index: number, force = false): boolean {
    const isAhead = index > this.lastReadMessageIndex && index <= this.lastMessageIndex;
    if (!force && !isAhead) return false;
    this.$set("lastReadMessageIndex", index);
    for (const passed of this.passedOver) if (passed <= index) this.passedOver.delete(passed);
    return true;
  }

  /** Calculated from the indexes, so that the number of unread messages doesn't matter. */
  get unreadMessagesCount(): number {
    const { lastMessageIndex: last, lastReadMessageIndex: read } = this;
    if (!(last > read)) return 0;
    const count = Math.floor(last) - Math.floor(read) + this.unreadNotifications.length;
    return count - this.passedOver.size;
  }

  get hasUnreadMessages(): boolean {
    return this.unreadMessagesCount > 0;
  }

  isUnreadMessage(index: number): boolean {
    // Called for each message in the page whenever its chat changes. Most of them are read.
    if (!(index > this.lastReadMessageIndex)) return false;
    return index <= this.lastMessageIndex && !this.passedOver.has(index);
  }

  /** Index of the newest unread message, or 0 if all are read. */
  get newestUnreadMessageIndex(): number {
    let index = this.lastMessageIndex;
    while (this.passedOver.has(index)) index--;
    return index > this.lastReadMessageIndex ? index : 0;
  }

  /**
   * Slow for many unread messages, because each call creates a new set. Use `isUnreadMessage`
   * instead.
   */
  get unreadMessageIndexes(): Set<number> {
    const { lastMessageIndex: last, lastReadMessageIndex: read } = this;
    const indexes = new Set(this.unreadNotifications);
    for (let index = Math.floor(read) + 1; index <= last; index++) indexes.add(index);
    for (const index of this.passedOver) indexes.delete(index);
    return indexes;
  }

  /** Notifications lie between the messages of the bot chat, at fractional indexes. */
  private get unreadNotifications(): readonly number[] {
    const identify = this.isBot ? getCurrentUser()?.identify : undefined;
    if (!identify) return [];
    const { lastMessageIndex: last, lastReadMessageIndex: read } = this;
    return getLocalNotificationIndexes(identify).filter((index) => index > read && index <= last);
  }

  /** Marks all messages as read. Returns whether any were unread. */
  muteUnreadMessages(): boolean {
    this.fileSavedNoticeCount = 0;
    return this.setLastReadMessageIndex(this.lastMessageIndex);
  }

  /** Ids of unsent messages, by their gids. */
  get localMessages(): Readonly<Record<string, number>> {
    return this.$get("localMessages") ?? {};
  }

  get localMessagesList(): number[] {
    return Object.values(this.localMessages).sort((a, b) => a - b);
  }

  /** Indexes of the messages that the chat's view shows, ascending. */
  get latestMessageIndexes(): readonly number[] {
    return this.shownIndexes;
  }

  /** Applies messages that were received, written or loaded, and returns what has changed. */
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
   * Adds indexes to the shown ones, but none before them. Otherwise an old message that was edited
   * or looked up would also show all messages after it.
   */
  private showIndexes(indexes: readonly number[]): boolean {
    const before = this.shownIndexes;
    const [first = 0] = before;
    // Without the missed messages, there would be a gap, and the messages to which the user has
    // scrolled back would disappear.
    const missed = listMissed(before, this.lastMessageIndex);
    this.shownIndexes = addIndexes(
      before,
      indexes.filter((index) => index >= first).concat(missed),
    );
    this.checkLatestMessageIndexes();
    return this.shownIndexes !== before;
  }

  /** Shows older messages after they were loaded. Ignores them if there would be a gap. */
  showOlder(indexes: readonly number[]): void {
    const [first = 0] = this.shownIndexes;
    if ((indexes.at(-1) ?? 0) < Math.floor(first) - 1) return;
    this.shownIndexes = addIndexes(indexes, this.shownIndexes);
  }

  /** Closes gaps in the shown indexes. */
  checkLatestMessageIndexes(before?: number): void {
    this.shownIndexes = closeGaps(this.shownIndexes, this.lastMessageIndex, before);
  }

  shrinkMessageIndexList(max = 100): void {
    if (this.shownIndexes.length > max) this.shownIndexes = this.shownIndexes.slice(-max);
  }

  /**
   * Copies data of the previous record that only exists in memory: shown, read and unsent
   * messages.
   */
  carryOver(old: ReadableChat): void {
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

  get bulletins(): readonly Bulletin[] {
    return this.$get("bulletins");
  }

  /** The valid announcement with the highest id. */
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

  /** Returns the number of announcements that are new or have another end. */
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

/** Ends are set by the server's clock, which may differ from this computer's clock. */
const serverNow = (): number => getCurrentUser()?.serverNowTime ?? Date.now();
