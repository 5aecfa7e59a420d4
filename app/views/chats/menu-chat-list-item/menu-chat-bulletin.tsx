import type { Chat } from "@/core/im/chat";
import type { Bulletin } from "@/core/im/chat-message";
import type { Lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import useChatMessageSafe from "@/views/chats/use-chat/use-chat-message-safe";
import useMessageSummary from "@/views/chats/use-message-summary";

export interface MenuChatBulletinProps {
  chat: Chat;
  unreadMessagesCount: number;
  lang: Lang;
}

interface BulletinLineProps {
  chat: Chat;
  bulletin: Bulletin;
  isOwn: boolean;
  lang: Lang;
}

function BulletinLine({ chat, bulletin, isOwn, lang }: BulletinLineProps) {
  const [message] = useChatMessageSafe(bulletin.id, chat.gid);
  const summary = useMessageSummary(chat.gid, bulletin.id);
  if (!isOwn && !(message && chat.isUnreadMessage(message.index))) return null;
  return (
    <span className="app-menu-chat-subtitle">
      <span className="-rounded label label-xs accent">
        {lang.string(`chat.bulletin.type.${bulletin.type}`)}
      </span>
      <span className="text">{summary}</span>
    </span>
  );
}

/** Shows an announcement that is unread or was just sent by the user. */
export default function MenuChatBulletin({
  chat,
  unreadMessagesCount,
  lang,
}: MenuChatBulletinProps) {
  const { lastBulletinInfo: bulletin, lastMessageInfo: last } = chat;
  if (!bulletin) return null;
  const isOwn = last?.id === bulletin.id && last.user === getCurrentUserID();
  if (!isOwn && unreadMessagesCount === 0) return null;
  return <BulletinLine chat={chat} bulletin={bulletin} isOwn={isOwn} lang={lang} />;
}
