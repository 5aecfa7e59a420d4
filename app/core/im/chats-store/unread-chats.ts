import type { Chat } from "@/core/im/chat";

const countChat = (chat: Chat): number =>
  chat.mute || chat.isDismissed || chat.isMerged ? 0 : chat.unreadMessagesCount;

/**
 * Which chats have unread messages, and how many there are in all. It follows each change of a chat: counting
 * anew would look at thousands of chats for every message that comes.
 */
export class UnreadChats {
  private readonly counts = new Map<string, number>();
  private sum = 0;

  /** Without those in muted chats. */
  get total(): number {
    return this.sum;
  }

  get gids(): Iterable<string> {
    return this.counts.keys();
  }

  /** How much of the total is a chat's. */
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
