import { type AnchorHTMLAttributes, memo, type ReactNode } from "react";
import { pressable } from "@/components/pressable";
import replaceable from "@/components/replaceable";
import type { Chat } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import ChatAvatar, { type ChatLook } from "./chat-avatar";
import useChat from "./use-chat";

export interface ChatListItemProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  gid: string;
  /** Replaces the stored chat, for groups that the user isn't a member of. */
  chat?: (ChatLook & Pick<Chat, "name">) | undefined;
  badge?: ReactNode;
  grayOffline?: boolean;
  showStatusDot?: boolean;
}

/** Row for a chat in pickers and search results. */
function ChatListItem({
  gid,
  chat: given,
  className,
  badge,
  children,
  grayOffline = false,
  showStatusDot = false,
  ...rest
}: ChatListItemProps) {
  const [stored] = useChat(gid);
  const chat = given ?? stored;
  return (
    <a
      {...rest}
      className={classes("app-chat-item -items-center item", className)}
      {...pressable(rest)}
    >
      <ChatAvatar
        gid={gid}
        {...(given && { chat: given })}
        showStar={false}
        avatarClassName="avatar-sm"
        avatarSize={24}
        grayOffline={grayOffline}
        showStatusDot={showStatusDot}
        className="-flex-none"
      />
      <span className="title x-text-ellipsis x-text-black">
        {chat?.name || (
          <span className="-inline-block loading-holder -relative loading-holder-line" />
        )}
      </span>
      {badge && (
        <span className="-flex-none" style={{ lineHeight: 1 }}>
          {badge}
        </span>
      )}
      {children}
    </a>
  );
}

export default replaceable("views/chats/ChatListItem", memo(ChatListItem));
