/*
 * Chooses the list of chats for the menu and puts it in a scroll container. A search text takes
 * precedence over the filter, and a filter without its own list falls back to the recent chats.
 * The container also publishes the filter as `data-menu-type`, which the context menu of the rows
 * reads from the closest `.app-menu-list`.
 */
import type { HTMLAttributes } from "react";
import replaceable from "@/components/replaceable";
import ScrollList from "@/components/scroll-list";
import { classes } from "@/utils/html-helper";
import MenuGroupList from "@/views/chats/menu-group-list";
import MenuPrivateList from "@/views/chats/menu-private-list";
import MenuRecentList from "@/views/chats/menu-recent-list";
import MenuSearchList, { type MenuSearchListProps } from "@/views/chats/menu-search-list";

export interface MenuListProps extends Omit<HTMLAttributes<HTMLDivElement>, "onScroll"> {
  /**
   * An empty text counts as no search. Typing more keeps the container's key, and so its scroll
   * position.
   */
  search?: string | undefined;
  onOpenFirst?: MenuSearchListProps["onOpenFirst"];
  filter?: string;
  activeChatId?: string | null | undefined;
}

function renderList({ search, onOpenFirst, filter, activeChatId }: MenuListProps) {
  if (search) return <MenuSearchList search={search} onOpenFirst={onOpenFirst} />;
  if (filter === "groups") return <MenuGroupList filter={filter} activeChatId={activeChatId} />;
  if (filter === "private") return <MenuPrivateList filter={filter} activeChatId={activeChatId} />;
  return <MenuRecentList filter="recents" activeChatId={activeChatId} />;
}

/** List for one type of chats or for search results. */
function MenuList({
  search,
  onOpenFirst,
  filter = "recents",
  activeChatId,
  className,
  children: _children,
  ...rest
}: MenuListProps) {
  // Children of the caller are dropped. The properties after `rest` can't be overridden by the
  // caller.
  return (
    <ScrollList
      // Reset the scroll position when the list changes.
      key={search ? "search" : filter}
      {...rest}
      className={classes("app-menu-list", className)}
      data-menu-type={filter}
      useHotkey={false}
    >
      {renderList({ search, onOpenFirst, filter, activeChatId })}
    </ScrollList>
  );
}

export default replaceable("views/chats/MenuList", MenuList);
