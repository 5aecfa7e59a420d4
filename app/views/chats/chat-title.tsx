import { type HTMLAttributes, memo, useSyncExternalStore } from "react";
import Icon from "@/components/icon";
import config from "@/config";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import StatusDot from "@/views/common/status-dot";
import useLang from "@/views/common/use-lang";
import useMemberStatus from "@/views/common/use-member/use-member-status";
import { countText } from "./chat-avatar";
import useChat from "./use-chat";
import useChatTyping from "./use-chat/use-chat-typing";

export interface ChatTitleProps extends HTMLAttributes<HTMLDivElement> {
  cgid: string;
}

/** A group's name with the number of its members. */
export function describeChat(
  { isGroupOrSystem, isSystem, members, name = "" }: Chat,
  lang: Lang,
): string {
  if (!isGroupOrSystem || (!isSystem && members.size === 0)) return name;
  return lang.format(
    "chat.groupName.format",
    name,
    isSystem ? lang.string("chat.all") : members.size,
  );
}

const LABELS = [
  { key: "isArchived", text: "chat.group.archived", colour: "yellow" },
  { key: "isDismissed", text: "chat.group.dismissed", colour: "dark" },
  { key: "isDeleted", text: "chat.deleted", colour: "dark" },
] as const;

/** The name of a colleague leads to their card. */
function Name({ title, member }: { title: string; member: number }) {
  if (!title) return <strong className="title loading-holder -relative loading-holder-line" />;
  if (!member || config.ui["chat.denyShowMemberProfile"]) {
    return (
      <strong className="title" title={title}>
        {title}
      </strong>
    );
  }
  return (
    <a className="title" title={title} href={`krt://showMemberProfile/${member}`} draggable={false}>
      {title}
    </a>
  );
}

function UnreadCount({ chat }: { chat: Chat }) {
  const { onWindowFocusChange, isWindowOpenAndFocused } = chathistoryAPI;
  const isSeen = useSyncExternalStore(onWindowFocusChange, isWindowOpenAndFocused);
  if (isSeen || !chat.hasUnreadMessages) return null;
  return (
    <span className={`label badge -rounded-full ${chat.isMuteOrHidden ? "blue" : "red"}`}>
      {countText(chat.unreadMessagesCount)}
    </span>
  );
}

/** What a chat is called, and how it stands with it. */
function ChatTitle({ cgid, className, children, ...rest }: ChatTitleProps) {
  const [lang] = useLang();
  const [chat] = useChat(cgid);
  const isTyping = useChatTyping(cgid);
  const isOne2One = chat?.isOne2One ?? false;
  const status = useMemberStatus(isOne2One ? chat?.theOtherMemberID : null);
  if (!chat) return null;
  const title = describeChat(chat, lang);
  const hidesDot = config.ui["chat.hideStatusDot"];
  return (
    <div {...rest} className={classes("app-chat-title", className)}>
      {isOne2One && !hidesDot && <StatusDot size={10} status={status} />}
      <Name title={title} member={isOne2One ? chat.theOtherMemberID : 0} />
      {isOne2One && hidesDot && (
        <span className="muted">[{lang.string(`member.status.${status}`)}]</span>
      )}
      {chat.public && (
        <Icon
          name="access-point"
          className="text-success"
          title={lang.string("chat.public.label")}
        />
      )}
      {chat.mute && (
        <Icon name="bell-off" className="muted" title={lang.string("chat.mute.label")} />
      )}
      {LABELS.map(
        ({ key, text, colour }) =>
          chat[key] && (
            <span key={key} className={`label ${colour}`}>
              {lang.string(text)}
            </span>
          ),
      )}
      {config.ui["chat.showNoticeOnChatTitle"] && <UnreadCount chat={chat} />}
      {isTyping && <span className="small muted">{lang.string("chat.one2one.typing")}</span>}
      {children && <span className="-flex-auto" />}
      {children}
    </div>
  );
}

export default memo(ChatTitle);
