import type { Chat } from "@/core/im/chat";
import {
  emitUnreadMessagesChange,
  tryEmitUnreadMessagesChange,
} from "@/core/im/chat-message-notice";
import { getOpenedChat, isWindowFocused } from "@/core/im/opened-chat";
import { QuietTimer } from "@/utils/quiet-timer";

const ANNOUNCE = { pause: 30, longestWait: 200 };

const countChat = (chat: Chat): number =>
  chat.mute || chat.isDismissed || chat.isMerged ? 0 : chat.unreadMessagesCount;

/**
 * Chats with unread messages, and their total. Updated with every change of a chat, because counting
 * over thousands of chats for every new message would be too slow.
 */
export class UnreadChats {
  private readonly counts = new Map<string, number>();
  private sum = 0;
  private mustAnnounce = false;
  private readonly timer = new QuietTimer(() => this.announceNow(), ANNOUNCE);

  /** @param isReady until it returns true, no messages count as unread */
  constructor(private readonly isReady: () => boolean) {}

  /** Number of unread messages, without muted chats and the chat that the user is looking at. */
  get total(): number {
    if (!this.isReady()) return 0;
    const opened = isWindowFocused() ? getOpenedChat() : null;
    return this.sum - (opened ? this.countOf(opened) : 0);
  }

  get gids(): Iterable<string> {
    return this.counts.keys();
  }

  private countOf(gid: string): number {
    return this.counts.get(gid) ?? 0;
  }

  follow(chat: Chat): void {
    const { gid } = chat;
    this.forget(gid);
    if (chat.isDeleted || !chat.hasUnreadMessages) return;
    const count = countChat(chat);
    this.counts.set(gid, count);
    this.sum += count;
  }

  forget(gid: string): void {
    this.sum -= this.countOf(gid);
    this.counts.delete(gid);
  }

  clear(): void {
    this.counts.clear();
    this.sum = 0;
  }

  /**
   * Reports the total after a short delay, once for several changes.
   *
   * @param always also report an unchanged total, because other messages may be unread now
   */
  announce(always = false): void {
    this.mustAnnounce ||= always;
    this.timer.restart();
  }

  private announceNow(): void {
    if (this.mustAnnounce) emitUnreadMessagesChange(this.total);
    else tryEmitUnreadMessagesChange(this.total);
    this.mustAnnounce = false;
  }
}
