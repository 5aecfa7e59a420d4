import { type MouseEvent, memo, use } from "react";
import { pressable } from "@/components/pressable";
import config from "@/config";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { MenuContext } from "@/core/context-menu";
import { showContextMenuWithItems } from "@/core/context-menu-independent";
import type { ChatMessage } from "@/core/im/chat-message";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import ChatControlsContext from "@/views/chats/chat-controls";
import HistoryWindowContext from "@/views/chats/history-window-context";
import MemberAvatar from "@/views/common/member-avatar";
import MemberAvatarCommon from "@/views/common/member-avatar/member-avatar-common";
import useLang from "@/views/common/use-lang";
import useMemberName from "@/views/common/use-member/use-member-name";
import { type ForeignSender, findForeignSender } from "./sender";

export interface MessageHeaderProps {
  message: ChatMessage;
  /** The name isn't clickable. */
  staticUI?: boolean;
  avatarSize?: number;
  dateFormat?: string;
}

/** Placeholder until the name is known. */
const LOADING = "loading-holder -inline-block loading-holder-line";

/** Items of a member's menu that are available in the history window. */
const IN_HISTORY_WINDOW: ReadonlySet<unknown> = new Set(["createConference", "chat-active"]);

function showMember(
  event: MouseEvent,
  message: ChatMessage,
  name: string,
  { showMentionBtn = false, only }: { showMentionBtn?: boolean; only?: ReadonlySet<unknown> } = {},
): void {
  const id = Number(message.senderId);
  const { chatsStore, contextMenu, membersStore } = chathistoryAPI;
  const context = {
    event,
    member: membersStore.getMemberOrTemp(id),
    chat: chatsStore.peekCacheItem(message.cgid),
    showMentionBtn,
    // Actions of extensions leave the profile open.
    ...(name === "member.profile" && { options: { onItemClick: () => false } }),
  } satisfies MenuContext;
  const items = contextMenu.getContextMenuItems(name, context);
  const shown = only ? items.filter((item) => only.has(item.id)) : items;
  showContextMenuWithItems(name, shown, context);
}

function ForeignHeader({
  sender,
  message,
  avatarSize,
  time,
}: {
  sender: ForeignSender;
  message: ChatMessage;
  avatarSize: number;
  time: string;
}) {
  const { id, name, avatar, url } = sender;
  const open = url
    ? {
        onClick: (event: MouseEvent<HTMLElement>) =>
          void chathistoryAPI.openUrl(url, event.currentTarget, event.nativeEvent, {
            fromContent: true,
            message,
          }),
      }
    : {};
  return (
    <div className="app-message-header">
      {!config.ui["chat.hideChatAvatar"] && (
        <MemberAvatarCommon
          {...open}
          size={avatarSize}
          shape={id.startsWith("ext-") ? "-rounded" : "-rounded-full"}
          code={id || name}
          displayName={name}
          avatar={avatar}
        />
      )}
      {url ? (
        <a className="name" {...open} {...pressable(open)}>
          {name}
        </a>
      ) : (
        <span className="name">{name}</span>
      )}
      <span className="time">{time}</span>
    </div>
  );
}

function MemberHeader({
  message,
  staticUI,
  avatarSize,
  time,
}: {
  message: ChatMessage;
  staticUI: boolean;
  avatarSize: number;
  time: string;
}) {
  const [lang] = useLang();
  const controls = use(ChatControlsContext);
  const isInHistory = use(HistoryWindowContext);
  const { cgid } = message;
  const id = Number(message.senderId);
  const name = useMemberName(id);
  const isMe = chathistoryAPI.isCurrentUser(id) && config.ui["chat.showMeAsMySenderName"];
  const openProfile = (event: MouseEvent): void =>
    showMember(event, message, "member.profile", {
      showMentionBtn: controls?.canMention(cgid) ?? false,
    });
  const openMenu = (event: MouseEvent): void => {
    event.stopPropagation();
    showMember(event, message, "chat.member", isInHistory ? { only: IN_HISTORY_WINDOW } : {});
  };
  const isMention = !staticUI && config.ui["chat.mentionOthers"];
  const press = {
    onContextMenu: openMenu,
    onClick(event: MouseEvent): void {
      if (!isMention || !controls?.mention(id, cgid)) openProfile(event);
    },
  };
  const nameClass = classes("name", { [LOADING]: !name });
  const shownName = isMe ? lang.string("chat.message.senderMe") : name;
  return (
    <div className="app-message-header">
      {!config.ui["chat.hideChatAvatar"] && (
        <MemberAvatar
          memberID={id}
          size={avatarSize}
          onClick={isInHistory ? openMenu : openProfile}
          onContextMenu={openMenu}
        />
      )}
      {isInHistory ? (
        <span className={nameClass}>{shownName}</span>
      ) : (
        <a className={nameClass} {...press} {...pressable(press, "button")}>
          {shownName}
        </a>
      )}
      <span className="time">{time}</span>
    </div>
  );
}

function MessageHeader({
  message,
  staticUI = false,
  avatarSize = 30,
  dateFormat = "hh:mm",
}: MessageHeaderProps) {
  useLang(); // the name of the server's bot is translated
  const isInHistory = use(HistoryWindowContext);
  const sender = findForeignSender(message);
  const shared = { message, avatarSize, time: formatDate(message.date, dateFormat) };
  if (sender) {
    return (
      <ForeignHeader {...shared} sender={isInHistory ? { ...sender, url: undefined } : sender} />
    );
  }
  return <MemberHeader {...shared} staticUI={staticUI} />;
}

export default memo(MessageHeader);
