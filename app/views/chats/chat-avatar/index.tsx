/*
 * Draws the avatar of a chat with an optional unread badge and star. One-to-one chats show the
 * other member; for other chats `drawDisc` chooses between custom data, a label and an icon.
 * `colorOf` supplies the color class unless the drawing brings its own. `ChatAvatar` looks up a
 * stored chat by its ID, while `ChatAvatarCommon` takes the fields directly and so also serves for
 * previews.
 */
import { type HTMLAttributes, memo } from "react";
import Avatar, { type AvatarProps } from "@/components/avatar";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import type { Chat, ChatAvatar as CustomAvatar } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { Color, isColor } from "@/utils/color";
import { classes } from "@/utils/html-helper";
import useChat from "@/views/chats/use-chat";
import MemberAvatar from "@/views/common/member-avatar";
import ReloadedImage from "@/views/common/reloaded-image";
import useLang from "@/views/common/use-lang";

/**
 * The fields of a chat that its avatar depends on. They are optional, because the group settings
 * preview avatars that aren't saved yet.
 */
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
  /** In pixels, for both width and height. */
  avatarSize?: number;
  /**
   * Applies to the placeholder that is shown without a chat.
   */
  iconSize?: number;
  avatarClassName?: string | undefined;
  /**
   * Even when set, no badge appears for a count of 0.
   */
  showNoticeBadge?: boolean;
  showStar?: boolean;
  /** The group is public. */
  isPublic?: boolean;
  /**
   * Has an effect in one-to-one chats only, where a member's avatar is drawn.
   */
  showStatusDot?: boolean;
  /** Show the avatars of offline members in gray. */
  grayOffline?: boolean;
}

/**
 * The order matters: a chat with both `isNotification` and `isRobot` is red, not "accent". An
 * empty result means that no color class is added.
 */
function colorOf(chat: ChatLook): string {
  if (chat.isNotification) return "red";
  if (chat.isRobot) return "accent";
  if (chat.isGroup) return chat.public ? "green" : "blue";
  return chat.isSystem ? "blue" : "";
}

export const countText = (count: number): string => (count > 99 ? "99+" : String(count));

/**
 * `color` is a CSS class, unlike the color value in `skin`. Left out, it means the usual class of
 * the chat; empty, it means none.
 */
type Drawn = Pick<AvatarProps, "image" | "icon" | "label" | "skin"> & { readonly color?: string };

/**
 * Custom data can contain values of any type. An object such as `{ a: 1 }` becomes "" here and is
 * then treated like a missing text.
 */
const textOf = (value: unknown): string => (typeof value === "string" ? value : "");

/** Draws the avatar that the owner of a group has set. Its data is untrusted. */
function drawCustom({ type, data }: CustomAvatar, groupLabel: string): Drawn {
  if (type === "image") {
    const src = textOf(data?.imgUrl);
    const missing = <Icon name="comment-multiple muted" />;
    // The key makes a new source start with a fresh image component, without the loading state of
    // the previous one.
    const image = (
      <ReloadedImage key={src} src={src} alt="" className="-rounded-full">
        {missing}
      </ReloadedImage>
    );
    // Without a source, the icon is used directly and no image is created.
    return { image: src ? image : missing };
  }
  const label = textOf(data?.customText) || groupLabel;
  const colour = textOf(data?.bgColor);
  // A missing or invalid color leaves `color` out as well, so the disc keeps the usual class of
  // the chat.
  if (!isColor(colour)) return { label };
  // The empty class stops `colorOf` from adding "blue" or "green" to a disc that has its own
  // color.
  return { label, skin: { color: Color.create(colour), textColor: "#fff" }, color: "" };
}

/**
 * A custom avatar comes first, even for notifications and robots.
 */
function drawDisc(chat: ChatLook, isPublic: boolean, lang: Lang): Drawn {
  const groupLabel = lang.string("common.group");
  const { avatar } = chat;
  // The check for null is needed, because `typeof null` is "object" too.
  if (typeof avatar === "object" && avatar !== null) return drawCustom(avatar, groupLabel);
  if (chat.isNotification) return { label: lang.string("common.notificationIconLabel", "Tavo") };
  if (chat.isRobot) return { icon: "mdi-bell-outline" };
  // With `isPublic` the disc is green even if the chat's own `public` field isn't set. Otherwise
  // nothing is spread, and `colorOf` decides.
  return { label: groupLabel, ...(isPublic && { color: "green" }) };
}

/** Avatar of a chat: that of the other member, or an icon for the type of group. */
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
  // The property is left out if no size is given, so that it isn't passed on as undefined.
  const size = avatarSize === undefined ? {} : { size: avatarSize };
  const outerClass = classes("app-chat-avatar", className);
  // Without a chat, a neutral icon is drawn. The children are kept, but there is neither a badge
  // nor a star.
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
  // The default applies to undefined only, so the empty class from `drawCustom` is kept.
  // One-to-one chats need no disc, because `MemberAvatar` draws them.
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

/** Avatar of a stored chat. It is updated when the chat changes. */
function ChatAvatar({ gid, ...rest }: ChatAvatarProps) {
  const [chat] = useChat(gid);
  // The other properties follow `chat`, so a `chat` passed by the parent takes precedence over the
  // stored one.
  return <ChatAvatarCommon chat={chat} {...rest} />;
}

/**
 * `memo` skips rendering while the properties stay the same; changes of the chat still arrive
 * through `useChat`.
 */
export default replaceable("views/chats/ChatAvatar", memo(ChatAvatar));
