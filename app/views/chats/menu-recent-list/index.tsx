import { memo, type ReactNode, useMemo } from "react";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { getPageZoom } from "@/utils/page-zoom";
import MenuChatList from "@/views/chats/menu-chat-list";
import useChatFact from "@/views/chats/use-chat/use-chat-fact";
import useRecentChats from "@/views/chats/use-chat/use-recent-chats";
import useGrowingCount from "@/views/common/use-growing-count";
import { BEHIND_ACTIVE, chooseRecentRows } from "./recent-rows";

export interface MenuListOfTypeProps {
  filter?: string;
  activeChatId?: string | null | undefined;
  className?: string;
  children?: ReactNode;
}

const ROW_PROPS = { hideOnLoading: true };

const LOWEST_ROW = 48;

/**
 * Returns enough rows after the open chat to fill the window, so that a search can scroll it to the
 * top.
 */
const countRowsBehind = (): number =>
  Math.max(BEHIND_ACTIVE, Math.ceil(window.innerHeight / getPageZoom() / LOWEST_ROW));

const findUnread = (): ReadonlySet<string> =>
  new Set(chatsStore.getUnreadChats().map(({ gid }) => gid));

const isAddable = (chat: Chat | undefined): boolean => chat !== undefined && !chat.isSystem;

/** Recent chats, the newest first. */
function MenuRecentList({ children, activeChatId, ...rest }: MenuListOfTypeProps) {
  const recents = useRecentChats();
  // Only updated when the order changes, so that a row stays visible after its chat was read.
  const unread = useMemo(findUnread, [recents]);
  // Updated when the chat is created, which may happen after the route has changed.
  const addsActive = useChatFact(activeChatId ?? "", isAddable);
  const [count, endID] = useGrowingCount(recents.length);
  if (recents.length === 0) return null;
  const isUnread = (gid: string): boolean => unread.has(gid);
  const behindActive = countRowsBehind();
  const options = { activeChatId, count, isUnread, addsActive, behindActive };
  return (
    <MenuChatList
      {...rest}
      chats={chooseRecentRows(recents, options)}
      activeChatId={activeChatId}
      listItemProps={ROW_PROPS}
    >
      {children}
      <div id={endID} className="app-chats-menu-end" />
    </MenuChatList>
  );
}

export default memo(MenuRecentList);
