import type { Chat } from "@/core/im/chat";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";

const SIZE = 34;

export interface MenuChatAvatarProps {
  chat: Chat;
  showAvatar: boolean;
}

export default function MenuChatAvatar({ chat, showAvatar }: MenuChatAvatarProps) {
  if (!showAvatar) return null;
  return <ChatAvatarCommon chat={chat} avatarSize={SIZE} className="-flex-none" showStatusDot />;
}
