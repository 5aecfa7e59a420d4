import useChatFact from "./use-chat-fact";

export default function useChatUnreadMessagesCount(gid: string): number {
  return useChatFact(gid, (chat) => chat?.unreadMessagesCount ?? 0);
}
