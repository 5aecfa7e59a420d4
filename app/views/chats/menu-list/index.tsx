import type { HTMLAttributes } from "react";
import replaceable from "@/components/replaceable";
import ScrollList from "@/components/scroll-list";
import { classes } from "@/utils/html-helper";
import MenuGroupList from "@/views/chats/menu-group-list";
import MenuPrivateList from "@/views/chats/menu-private-list";
import MenuRecentList from "@/views/chats/menu-recent-list";
import MenuSearchList from "@/views/chats/menu-search-list";

export interface MenuListProps extends Omit<HTMLAttributes<HTMLDivElement>, "onScroll"> {
  search?: string | undefined;
  /** Open the first search result automatically. */
  opensFirst?: boolean;
  filter?: string;
  activeChatId?: string | null | undefined;
}

function renderList({ search, opensFirst = false, filter, activeChatId }: MenuListProps) {
  if (search) return <MenuSearchList search={search} opensFirst={opensFirst} />;
  if (filter === "groups") return <MenuGroupList filter={filter} activeChatId={activeChatId} />;
  if (filter === "private") return <MenuPrivateList filter={filter} activeChatId={activeChatId} />;
  return <MenuRecentList filter="recents" activeChatId={activeChatId} />;
}

/** List for one type of chats or for search results. */
function MenuList({
  search,
  opensFirst = false,
  filter = "recents",
  activeChatId,
  className,
  children: _children,
  ...rest
}: MenuListProps) {
  return (
    <ScrollList
      // Reset the scroll position when the list changes.
      key={search ? "search" : filter}
      {...rest}
      className={classes("app-menu-list", className)}
      data-menu-type={filter}
      useHotkey={false}
    >
      {renderList({ search, opensFirst, filter, activeChatId })}
    </ScrollList>
  );
}

export default replaceable("views/chats/MenuList", MenuList);
