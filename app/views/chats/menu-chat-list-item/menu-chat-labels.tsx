import type { ReactElement } from "react";
import type { Chat } from "@/core/im/chat";
import { getChatMessageMentionType } from "@/core/im/chat-message-helper";
import type { Lang } from "@/core/lang";

export interface MenuChatLabelsProps {
  chat: Chat;
  unreadMessagesCount: number;
  lang: Lang;
}

const MENTIONS = { me: "chat.status.atMe", all: "chat.status.atAll" } as const;

function describeMention(chat: Chat, shownCount: number, lang: Lang): string | undefined {
  if (shownCount === 0 && chat.fileSavedNoticeCount === 0) return undefined;
  if (!chat.hasUnreadMessages) return undefined;
  const mention = getChatMessageMentionType(chat.lastMessageInfo?.content);
  return mention ? lang.string(MENTIONS[mention]) : undefined;
}

function describeSavedFiles({ fileSavedNoticeCount: count }: Chat, lang: Lang): string | undefined {
  if (count === 0) return undefined;
  if (count === 1) return lang.string("chats.menu.fileSaved");
  return lang.format("chats.menu.filesSaved.format", count);
}

/** Labels in the chat list, for example for mentions and received files. */
export default function MenuChatLabels({
  chat,
  unreadMessagesCount,
  lang,
}: MenuChatLabelsProps): readonly ReactElement[] {
  const mention = describeMention(chat, unreadMessagesCount, lang);
  const files = describeSavedFiles(chat, lang);
  return [mention, files].flatMap((text) =>
    text ? (
      <span key={text} className="label label-xs accent -rounded">
        {text}
      </span>
    ) : (
      []
    ),
  );
}
