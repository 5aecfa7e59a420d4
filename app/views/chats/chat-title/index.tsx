import { type HTMLAttributes, memo, use, useSyncExternalStore } from "react";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import config from "@/config";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { countText } from "@/views/chats/chat-avatar";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useChat from "@/views/chats/use-chat";
import useChatTyping from "@/views/chats/use-chat/use-chat-typing";
import StatusDot from "@/views/common/status-dot";
import useLang from "@/views/common/use-lang";
import useMemberStatus from "@/views/common/use-member/use-member-status";
import "./chat-title.css";

export interface ChatTitleProps extends HTMLAttributes<HTMLDivElement> {
  cgid: string;
}

/** Returns a chat's name, for groups with the number of members. */
function describeChat({ isGroupOrSystem, isSystem, members, name = "" }: Chat, lang: Lang): string {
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

/** Name of a chat. In one-to-one chats, it links to the member's card. */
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

/** Icons for the state of a chat, shown after its name. */
export function ChatMarks({ chat }: { chat: Chat }) {
  const [lang] = useLang();
  return (
    <>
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
    </>
  );
}

function ChatTitle({ cgid, className, children, ...rest }: ChatTitleProps) {
  const [lang] = useLang();
  const [chat] = useChat(cgid);
  const isTyping = useChatTyping(cgid);
  const showsPresence = !use(HistoryWindowContext);
  const member = (showsPresence && chat?.isOne2One && chat.theOtherMemberID) || 0;
  const status = useMemberStatus(member || null);
  if (!chat) return null;
  const hidesDot = config.ui["chat.hideStatusDot"];
  return (
    <div {...rest} className={classes("app-chat-title", className)}>
      {member > 0 && !hidesDot && <StatusDot size={10} status={status} />}
      <Name title={describeChat(chat, lang)} member={member} />
      {member > 0 && hidesDot && (
        <span className="muted">[{lang.string(`member.status.${status}`)}]</span>
      )}
      <ChatMarks chat={chat} />
      {showsPresence && isTyping && (
        <span className="small muted">{lang.string("chat.one2one.typing")}</span>
      )}
      {children && <span className="-flex-auto" />}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatTitle", memo(ChatTitle));
