import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useState } from "react";
import GroupList, { type ItemGroup } from "@/components/group-list";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import { showContextMenu } from "@/core/context-menu";
import { events } from "@/core/events";
import { Chat } from "@/core/im/chat";
import { isActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { type ChatCategory, getGroupsChats } from "@/core/im/im-chats";
import { EVENT_CATEGORIES_CHANGED } from "@/core/im/im-server/chat-operations";
import { getAllUserConfig, onUserConfigChange } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import {
  focusSendBoxOfOpenChat,
  moveBetweenRows,
  showChatMenu,
} from "@/views/chats/menu-chat-list/row-events";
import useScrollToChat, { rowIdOf } from "@/views/chats/menu-chat-list/use-scroll-to-chat";
import MenuChatListItem from "@/views/chats/menu-chat-list-item";
import type { MenuListOfTypeProps } from "@/views/chats/menu-recent-list";
import useLang from "@/views/common/use-lang";
import useCategoryOrder from "./use-category-order";

type Groups = readonly ChatCategory[] | readonly Chat[];
type Group = ItemGroup<Chat>;

/** The keys of the settings contain the grouping type, but this list only has one. */
const STATES = ["groups", "undefined"] as const;

const NO_CATEGORIES: readonly ChatCategory[] = [];

const isCategories = (groups: Groups): groups is readonly ChatCategory[] =>
  groups.length > 0 && !(groups[0] instanceof Chat);

/** Settings that other clients of the account may change, too. */
const CATEGORY_SETTINGS = ["ui.chat.groups.categories", "ui.chat.groups.category.default"];

/**
 * Returns nothing until the groups are loaded. Otherwise, all categories would be empty and start
 * collapsed.
 */
const readGroups = (): Groups =>
  chatsStore.isReady || chatsStore.getGroupsChats(false).length > 0
    ? getGroupsChats("default", "category")
    : [];

/**
 * Returns the current categories, or only the chats if there is just one category, and a function
 * that reads them again.
 */
function useGroups(langName: string | undefined): readonly [Groups, () => void] {
  const [groups, setGroups] = useState<Groups>([]);
  // Read in an effect, because this saves the order of new categories in the settings. Depends on
  // the language, because some names are translated.
  useLayoutEffect(() => setGroups(readGroups()), [langName]);
  const update = useCallback((): void => setGroups(readGroups()), []);
  useEffect(() => {
    const subscription = chatsStore.subscribeAny((changed) => {
      if (changed.some(({ isGroupOrSystem }) => isGroupOrSystem)) update();
    });
    const ids = [
      events.on(EVENT_CATEGORIES_CHANGED, update),
      onUserConfigChange((changes) => {
        if (CATEGORY_SETTINGS.some((key) => key in changes)) update();
      }),
    ];
    return () => {
      chatsStore.unsubscribe(subscription);
      events.off(...ids);
    };
  }, [update]);
  return [groups, update];
}

const startsOpen = ({ id, list }: Group): boolean =>
  Boolean(list?.some((chat) => chat instanceof Chat && isActiveChat(chat.gid))) ||
  Boolean(getAllUserConfig()?.getChatMenuGroupState(...STATES, String(id)));

const rememberOpen = (isOpen: boolean, { id }: Group): void =>
  getAllUserConfig()?.setChatMenuGroupState(...STATES, String(id), isOpen);

/** The user's groups in categories that can be collapsed and reordered. */
export default function MenuGroupList({
  filter = "groups",
  activeChatId,
  className,
  children,
}: MenuListOfTypeProps) {
  const [lang, langName] = useLang();
  const [groups, update] = useGroups(langName);
  const categories = isCategories(groups) ? groups : NO_CATEGORIES;
  const order = useCategoryOrder(categories, update);
  // Wait until the groups are loaded and rows exist.
  useScrollToChat((groups.length > 0 && activeChatId) || null);
  if (groups.length === 0) return null;
  /** First tab stop if there are no headings. */
  const firstRow = isCategories(groups) ? undefined : groups[0]?.gid;
  const renderHeading = (group: Group, list: GroupList<Chat>) => {
    const category = categories.find(({ id }) => id === group.id);
    if (!category) return null;
    const toggle = { onClick: list.handleHeadingClick };
    const onKeyDown = (event: KeyboardEvent<HTMLElement>) => order.moveByKey(event, category);
    const button = {
      ...pressable<HTMLElement>({ ...toggle, onKeyDown }, "button"),
      "aria-expanded": list.isExpand,
    };
    const title = category.title || lang.string("chats.menu.group.other");
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button
      <header
        className={classes("heading group-toggle", order.dropMark(category))}
        onClick={toggle.onClick}
        onContextMenu={(event) =>
          showContextMenu("chats.menu.group", { group: category, event, type: "group" })
        }
        {...order.dragProps(category)}
      >
        <Icon name={list.isExpand ? "chevron-down" : "chevron-right"} />
        <div className="title" {...button}>
          {title} ({category.list.length})
        </div>
      </header>
    );
  };
  const renderRow = ({ gid }: Chat) => {
    const isActive = gid === activeChatId;
    return (
      <MenuChatListItem
        key={gid}
        gid={gid}
        id={rowIdOf(gid)}
        data-gid={gid}
        filter={filter}
        className={classes("item", { active: isActive })}
        tabIndex={isActive || gid === firstRow ? 0 : -1}
        {...(isActive && { "aria-current": "page" })}
      />
    );
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows are links
    <div
      className={classes("app-chat-group-list list", className)}
      onContextMenu={showChatMenu}
      onClick={focusSendBoxOfOpenChat}
      onKeyDown={moveBetweenRows}
    >
      <GroupList<Chat>
        group={{ list: groups, root: true }}
        checkIsGroup={(entry) => !(entry instanceof Chat)}
        headingCreator={renderHeading}
        itemCreator={renderRow}
        defaultExpand={startsOpen}
        onExpandChange={rememberOpen}
        hideEmptyGroup={false}
        forceCollapse={order.isDragging}
        showMoreText={lang.string("common.clickShowMoreFormat")}
      />
      {children}
    </div>
  );
}
