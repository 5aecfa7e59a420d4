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

/** Behind the open chat there is always a column full of rows: a search puts its row to the top. */
const countRowsBehind = (): number =>
  Math.max(BEHIND_ACTIVE, Math.ceil(window.innerHeight / getPageZoom() / LOWEST_ROW));

/** Looks at every chat: for each new order, not for each chat that is opened. */
const findUnread = (gids: readonly string[]): ReadonlySet<string> =>
  new Set(gids.filter((gid) => chatsStore.peekCacheItem(gid)?.hasUnreadMessages));

const isAddable = (chat: Chat | undefined): boolean => chat !== undefined && !chat.isSystem;

/** The chats with the newest messages first. */
function MenuRecentList({ children, activeChatId, ...rest }: MenuListOfTypeProps) {
  const recents = useRecentChats();
  const unread = useMemo(() => findUnread(recents), [recents]);
  // A colleague's chat may be made only after its route.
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
