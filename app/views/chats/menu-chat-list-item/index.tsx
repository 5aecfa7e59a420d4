import { type AnchorHTMLAttributes, memo, useSyncExternalStore } from "react";
import ErrorBoundary from "@/components/error-boundary";
import useInterval from "@/components/hooks/use-interval";
import Icon from "@/components/icon";
import { asStop } from "@/core/events";
import { isOpenedActiveChat } from "@/core/im/chat-active-state";
import { isWindowFocused } from "@/core/im/opened-chat";
import { formatRoutePath, onRoutePathChange } from "@/core/ui/router";
import { classes } from "@/utils/html-helper";
import useChat from "@/views/chats/use-chat";
import Routes from "@/views/common/routes";
import useLang from "@/views/common/use-lang";
import MenuChatAvatar from "./menu-chat-avatar";
import MenuChatBulletin from "./menu-chat-bulletin";
import MenuChatSubtitle from "./menu-chat-subtitle";
import MenuChatTitle from "./menu-chat-title";
import useKnownPerson from "./use-known-person";

export interface MenuChatListItemProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  gid: string;
  /** The list in which the chat opens. */
  filter?: string;
  showAvatar?: boolean;
  /** Render nothing until the other member's name is known. */
  hideOnLoading?: boolean;
}

const followRoute = (listener: () => void) => asStop(onRoutePathChange(listener));

/** Returns the summary of the draft. */
const readDraft = (draft: unknown): string => (typeof draft === "string" ? draft : "");

function MenuChatListItem({
  gid,
  filter = "recents",
  showAvatar = true,
  hideOnLoading = false,
  className,
  children,
  ...rest
}: MenuChatListItemProps) {
  const [chat] = useChat(gid);
  const [lang] = useLang();
  // Subscribed, because no property changes when the user leaves the chats page and returns.
  const isOpen = useSyncExternalStore(followRoute, () => isOpenedActiveChat(gid));
  useInterval();
  const isKnown = useKnownPerson(chat, hideOnLoading);
  if (!chat || !isKnown) return null;
  const draft = isOpen ? "" : readDraft(chat.draft);
  const unreadMessagesCount = isOpen && isWindowFocused() ? 0 : chat.unreadMessagesCount;
  const { star } = chat;
  const shared = { chat, unreadMessagesCount, lang };
  return (
    <a
      draggable={false}
      {...rest}
      href={formatRoutePath(Routes.chats.chat.id(gid, filter))}
      className={classes("app-menu-chat-item", className, {
        "with-avatar": showAvatar,
        star,
        "multi-lines": !draft,
      })}
    >
      <MenuChatAvatar chat={chat} showAvatar={showAvatar} />
      <MenuChatTitle {...shared} showAvatar={showAvatar} />
      {draft ? (
        <span className="app-menu-chat-subtitle">
          <span className="text">
            <span className="draft">{lang.string("common.draft")}: </span>
            {draft}
          </span>
          {star && <Icon name="pin" className="star-icon" />}
        </span>
      ) : (
        // An invalid message only hides this line, not the whole list.
        <ErrorBoundary key={chat.lastMessageInfo?.id} fallbackComponent={null}>
          <MenuChatBulletin {...shared} />
          <MenuChatSubtitle {...shared} hideOnLoading={hideOnLoading} />
        </ErrorBoundary>
      )}
      {children}
    </a>
  );
}

export default memo(MenuChatListItem);
