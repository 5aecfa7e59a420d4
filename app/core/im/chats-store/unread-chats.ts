import type { Chat } from "@/core/im/chat";

const countChat = (chat: Chat): number =>
  chat.mute || chat.isDismissed || chat.isMerged ? 0 : chat.unreadMessagesCount;

/**
 * Chats with unread messages, and their total. Updated with every change of a chat, because counting
 * over thousands of chats for every new message would be too slow.
 */
export class UnreadChats {
  private readonly counts = new Map<string, number>();
  private sum = 0;

  /** Number of unread messages, without muted chats. */
  get total(): number {
    return this.sum;
  }

  get gids(): Iterable<string> {
    return this.counts.keys();
  }

  /** Returns what the chat contributes to the total. */
  countOf(gid: string): number {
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
}
