import { type ReactNode, useMemo } from "react";
import Icon from "@/components/icon";
import type { Chat } from "@/core/im/chat";
import { ChatMessage, type PlainMessage } from "@/core/im/chat-message";
import { getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import type { Lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import { findForeignSender } from "@/views/chats/message-header/sender";
import useChatTyping from "@/views/chats/use-chat/use-chat-typing";
import MemberNameSpan from "@/views/common/member-name-span";
import { describeLastMessage, type LastMessageLine } from "./last-message-line";
import MenuChatLabels from "./menu-chat-labels";

export interface MenuChatSubtitleProps {
  chat: Chat;
  unreadMessagesCount: number;
  /** Render nothing until the sender's name is known. */
  hideOnLoading: boolean;
  lang: Lang;
}

const SUMMARY_LENGTH = 100;

const summarize = (message: PlainMessage): string =>
  getChatMessageSummaryText(new ChatMessage(message), SUMMARY_LENGTH);

const nameForeignSender = (message: PlainMessage): string | undefined =>
  findForeignSender(new ChatMessage(message))?.name;

function drawLine(line: LastMessageLine, hideOnLoading: boolean, lang: Lang): ReactNode {
  switch (line.kind) {
    case "empty":
      return null;
    case "typing":
      return lang.string("chat.one2one.typing");
    case "text":
      return line.text;
    case "mine":
      return `${lang.string("chat.message.senderMe")}: ${line.text}`;
    case "colleague":
      return (
        <MemberNameSpan memberID={line.memberID} hideOnLoading={hideOnLoading}>
          : {line.text}
        </MemberNameSpan>
      );
  }
}

/** Sender and summary of the newest message. */
export default function MenuChatSubtitle({
  chat,
  unreadMessagesCount,
  hideOnLoading,
  lang,
}: MenuChatSubtitleProps) {
  const isTyping = useChatTyping(chat.gid);
  const { lastMessageInfo: message, isGroupOrSystem: isGroup, star } = chat;
  const bulletinID = chat.lastBulletinInfo?.id;
  const currentUserID = getCurrentUserID();
  const line = useMemo(() => {
    const facts = { isTyping, message, bulletinID, unreadCount: unreadMessagesCount, isGroup };
    return describeLastMessage({ ...facts, currentUserID, summarize, nameForeignSender });
    // `lang.name` is a dependency, because summaries of pictures and files are translated.
  }, [isTyping, message, bulletinID, unreadMessagesCount, isGroup, currentUserID, lang.name]);
  const labels = MenuChatLabels({ chat, unreadMessagesCount, lang });
  if (line.kind === "empty" && labels.length === 0) return null;
  return (
    <span className={classes("app-menu-chat-subtitle", { "is-typing": isTyping })}>
      {labels}
      <span className="text">{drawLine(line, hideOnLoading, lang)}</span>
      {star && message && <Icon name="pin" className="star-icon" />}
    </span>
  );
}
