import { type HTMLAttributes, memo, useEffect } from "react";
import type { Chat } from "@/core/im/chat";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatsStore } from "@/core/im/chats-store";
import { classes } from "@/utils/html-helper";
import MenuChatListItem, { type MenuChatListItemProps } from "@/views/chats/menu-chat-list-item";
import { focusSendBoxOfOpenChat, moveBetweenRows, showChatMenu } from "./row-events";
import useScrollToChat, { rowIdOf } from "./use-scroll-to-chat";

export interface MenuChatListProps extends HTMLAttributes<HTMLDivElement> {
  chats: readonly (string | Chat)[];
  filter?: string;
  /** Properties for all rows. They override those of the list. */
  listItemProps?: Partial<MenuChatListItemProps>;
  activeChatId?: string | null | undefined;
}

const PRELOADED_CHATS = 20;
const PRELOADED_MESSAGES = 10;

/** Preloads messages of the chats that the user will probably open. */
function preloadRecentChats(): void {
  if (!chatsStore.isReady) return;
  const likely = chatsStore.getRecentChats({ maxRecentTime: 0 }).slice(0, PRELOADED_CHATS);
  for (const { gid, latestMessageIndexes } of likely) {
    // Skip chats that already have messages. Otherwise, each reconnect on an unstable connection
    // would load older ones.
    if (latestMessageIndexes.length > PRELOADED_MESSAGES) continue;
    void chatMessagesListStore.loadMoreList(gid, PRELOADED_MESSAGES);
  }
}

/** Rows of the chat lists with their common behavior. */
function MenuChatList({
  chats,
  filter = "recents",
  listItemProps,
  activeChatId,
  className,
  children,
  ...rest
}: MenuChatListProps) {
  const activeGid = activeChatId || getActiveChatGid();
  useScrollToChat(activeGid);
  useEffect(() => {
    // After a login, the list of chats can be there before this view.
    if (chatsStore.isReady) preloadRecentChats();
    const id = chatsStore.subscribeChatsReadyEvent(preloadRecentChats);
    return () => {
      chatsStore.unsubscribeChatsReadyEvent(id);
    };
  }, []);
  const gids = chats.flatMap((chat) => {
    if (chat) return typeof chat === "string" ? chat : chat.gid;
    console.error("Cannot render chat-list-item, because chat is empty");
    return [];
  });
  const tabStop = gids.find((gid) => gid === activeGid) ?? gids[0];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows are links
    <div
      {...rest}
      className={classes("app-chats-menu-list list", className)}
      onContextMenu={showChatMenu}
      onClick={focusSendBoxOfOpenChat}
      onKeyDown={moveBetweenRows}
    >
      {gids.map((gid) => (
        <MenuChatListItem
          key={gid}
          gid={gid}
          filter={filter}
          id={rowIdOf(gid)}
          data-gid={gid}
          className={classes("item", { active: gid === activeGid })}
          tabIndex={gid === tabStop ? 0 : -1}
          {...(gid === activeGid && { "aria-current": "page" })}
          {...listItemProps}
        />
      ))}
      {children}
    </div>
  );
}

export default memo(MenuChatList);
