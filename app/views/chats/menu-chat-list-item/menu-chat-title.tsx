/*
 * Renders the title line of a chat's row from the chat it is given: the name or a loading
 * placeholder, then the marks for mute and unread messages, then a time or a pin. It keeps no
 * state and subscribes to nothing, so new values appear only when it is rendered again.
 */
import Icon from "@/components/icon";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { describeDateFromNow } from "@/core/lang";
import { countText } from "@/views/chats/chat-avatar";

export interface MenuChatTitleProps {
  chat: Chat;
  unreadMessagesCount: number;
  /**
   * If true, this line leaves out its unread badge.
   */
  showAvatar: boolean;
  lang: Lang;
}

/** Name of the chat and time of the newest message. */
export default function MenuChatTitle({
  chat,
  unreadMessagesCount,
  showAvatar,
  lang,
}: MenuChatTitleProps) {
  // The pin is a fallback: a starred chat shows it only while there is no last message.
  const { name, mute, star, lastMessageInfo } = chat;
  return (
    <span className="app-menu-chat-title">
      {name ? (
        <span className="title">{name}</span>
      ) : (
        <span className="title loading-holder -relative loading-holder-line" />
      )}
      {mute && (
        <Icon
          name="bell-off"
          className="muted icon-sm"
          aria-label={lang.string("chat.toolbar.mute")}
        />
      )}
      {!showAvatar && unreadMessagesCount > 0 && (
        <span className="label badge -rounded-full red">{countText(unreadMessagesCount)}</span>
      )}
      {lastMessageInfo ? (
        <span className="time">{describeDateFromNow(lastMessageInfo.date)}</span>
      ) : (
        star && <Icon name="pin" className="star-icon" />
      )}
    </span>
  );
}
