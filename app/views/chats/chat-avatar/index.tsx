import { type HTMLAttributes, memo } from "react";
import Avatar, { type AvatarProps } from "@/components/avatar";
import Icon from "@/components/icon";
import Image from "@/components/image";
import type { Chat, ChatAvatar as CustomAvatar } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { Color, isColor } from "@/utils/color";
import { classes } from "@/utils/html-helper";
import useChat from "@/views/chats/use-chat";
import MemberAvatar from "@/views/common/member-avatar";
import useLang from "@/views/common/use-lang";

/** A chat, or as much of one as there is: a group's settings show an avatar that no chat has yet. */
export type ChatLook = Partial<
  Pick<
    Chat,
    | "avatar"
    | "isGroup"
    | "isMuteOrHidden"
    | "isNotification"
    | "isOne2One"
    | "isRobot"
    | "isSystem"
    | "public"
    | "star"
    | "theOtherMemberID"
    | "unreadMessagesCount"
  >
>;

export interface ChatAvatarCommonProps extends HTMLAttributes<HTMLSpanElement> {
  chat?: ChatLook | null | undefined;
  /** Width and height in pixels. */
  avatarSize?: number;
  iconSize?: number;
  avatarClassName?: string | undefined;
  showNoticeBadge?: boolean;
  showStar?: boolean;
  /** For groups that anybody may join. */
  isPublic?: boolean;
  showStatusDot?: boolean;
  /** Offline people look like all others. */
  grayOffline?: boolean;
}

/** The colour tells the kind of chat. */
function colorOf(chat: ChatLook): string {
  if (chat.isNotification) return "red";
  if (chat.isRobot) return "accent";
  if (chat.isGroup) return chat.public ? "green" : "blue";
  return chat.isSystem ? "blue" : "";
}

export const countText = (count: number): string => (count > 99 ? "99+" : String(count));

type Drawn = Pick<AvatarProps, "image" | "icon" | "label" | "skin"> & { readonly color?: string };

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");

/** What the owner of a group has set, whatever that is. */
function drawCustom({ type, data }: CustomAvatar, groupLabel: string): Drawn {
  if (type === "image") {
    const src = textOf(data?.imgUrl);
    const missing = <Icon name="comment-multiple muted" />;
    const image = (
      <Image key={src} src={src} alt="" className="-rounded-full">
        {missing}
      </Image>
    );
    return { image: src ? image : missing };
  }
  const label = textOf(data?.customText) || groupLabel;
  const colour = textOf(data?.bgColor);
  if (!isColor(colour)) return { label };
  return { label, skin: { color: Color.create(colour), textColor: "#fff" }, color: "" };
}

function drawDisc(chat: ChatLook, isPublic: boolean, lang: Lang): Drawn {
  const groupLabel = lang.string("common.group");
  const { avatar } = chat;
  if (typeof avatar === "object" && avatar !== null) return drawCustom(avatar, groupLabel);
  if (chat.isNotification) return { label: lang.string("common.notificationIconLabel", "Tavo") };
  if (chat.isRobot) return { icon: "mdi-bell-outline" };
  return { label: groupLabel, ...(isPublic && { color: "green" }) };
}

/** The picture of a chat: the other member, or a disc that tells what kind of group it is. */
export function ChatAvatarCommon({
  chat,
  avatarSize,
  iconSize,
  avatarClassName,
  className,
  showNoticeBadge = true,
  showStar = false,
  isPublic = false,
  showStatusDot = false,
  grayOffline: _grayOffline,
  children,
  ...rest
}: ChatAvatarCommonProps) {
  const [lang] = useLang();
  const size = avatarSize === undefined ? {} : { size: avatarSize };
  const outerClass = classes("app-chat-avatar", className);
  if (!chat) {
    return (
      <span {...rest} className={outerClass}>
        <Avatar
          {...size}
          {...(iconSize !== undefined && { iconSize })}
          className={classes("-rounded-full info", avatarClassName)}
          icon="comment-multiple"
        />
        {children}
      </span>
    );
  }
  const { isOne2One, theOtherMemberID = 0, unreadMessagesCount = 0, isMuteOrHidden } = chat;
  const { color = colorOf(chat), ...disc }: Drawn = isOne2One ? {} : drawDisc(chat, isPublic, lang);
  return (
    <span {...rest} className={outerClass}>
      {isOne2One ? (
        <MemberAvatar
          {...size}
          className={avatarClassName}
          memberID={theOtherMemberID}
          showStatusDot={showStatusDot}
        />
      ) : (
        <Avatar {...disc} {...size} className={classes("-rounded-full", avatarClassName, color)} />
      )}
      {children}
      {showNoticeBadge && unreadMessagesCount > 0 && (
        <span className={`label label-xs badge -rounded-full ${isMuteOrHidden ? "blue" : "red"}`}>
          {countText(unreadMessagesCount)}
        </span>
      )}
      {showStar && chat.star && <Icon name="star" className="star" />}
    </span>
  );
}

export interface ChatAvatarProps extends ChatAvatarCommonProps {
  gid: string;
}

/** The picture of a chat as the chat is now. */
function ChatAvatar({ gid, ...rest }: ChatAvatarProps) {
  const [chat] = useChat(gid);
  return <ChatAvatarCommon chat={chat} {...rest} />;
}

export default memo(ChatAvatar);
