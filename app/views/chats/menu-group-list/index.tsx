import { type DragEvent, type KeyboardEvent, useEffect, useLayoutEffect, useState } from "react";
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
import { classes, scrollIntoView } from "@/utils/html-helper";
import {
  focusSendBoxOfOpenChat,
  moveBetweenRows,
  showChatMenu,
} from "@/views/chats/menu-chat-list/row-events";
import useScrollToChat, { rowIdOf } from "@/views/chats/menu-chat-list/use-scroll-to-chat";
import MenuChatListItem from "@/views/chats/menu-chat-list-item";
import type { MenuListOfTypeProps } from "@/views/chats/menu-recent-list";
import useLang from "@/views/common/use-lang";
import { isAbove, moveCategory, toCategorySettings } from "./category-order";

type Groups = readonly ChatCategory[] | readonly Chat[];
type Group = ItemGroup<Chat>;

/** The keys of the settings contain the grouping type, but this list only has one. */
const STATES = ["groups", "undefined"] as const;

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

/** Returns the current categories, or only the chats if there is just one category. */
function useGroups(langName: string | undefined): readonly [Groups, (groups: Groups) => void] {
  const [groups, setGroups] = useState<Groups>([]);
  // Read in an effect, because this saves the order of new categories in the settings. Depends on
  // the language, because some names are translated.
  useLayoutEffect(() => setGroups(readGroups()), [langName]);
  useEffect(() => {
    const update = (): void => setGroups(readGroups());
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
  }, []);
  return [groups, setGroups];
}

const startsOpen = ({ id, list }: Group): boolean =>
  Boolean(list?.some((chat) => chat instanceof Chat && isActiveChat(chat.gid))) ||
  Boolean(getAllUserConfig()?.getChatMenuGroupState(...STATES, String(id)));

const rememberOpen = (isOpen: boolean, { id }: Group): void =>
  getAllUserConfig()?.setChatMenuGroupState(...STATES, String(id), isOpen);

interface Drag {
  readonly dragged: ChatCategory;
  readonly target?: ChatCategory;
}

const NEIGHBOURS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** The user's groups in categories that can be collapsed and reordered. */
export default function MenuGroupList({
  filter = "groups",
  activeChatId,
  className,
  children,
}: MenuListOfTypeProps) {
  const [lang, langName] = useLang();
  const [groups, setGroups] = useGroups(langName);
  const [drag, setDrag] = useState<Drag | null>(null);
  // Wait until the groups are loaded and rows exist.
  useScrollToChat((groups.length > 0 && activeChatId) || null);
  if (groups.length === 0) return null;
  /** First tab stop if there are no headings. */
  const firstRow = isCategories(groups) ? undefined : groups[0]?.gid;

  const move = (moved: ChatCategory, target: ChatCategory): void => {
    if (!isCategories(groups)) return;
    const categories = moveCategory(groups, moved.id, target.id);
    const settings = getAllUserConfig();
    if (categories === groups || !settings) return;
    settings.groupsCategories = toCategorySettings(categories);
    setGroups(readGroups());
  };
  const moveByKey = (event: KeyboardEvent<HTMLElement>, category: ChatCategory): void => {
    const step = event.altKey ? NEIGHBOURS[event.key] : undefined;
    if (!step || !isCategories(groups)) return;
    event.preventDefault();
    const target = groups[groups.indexOf(category) + step];
    if (!target) return;
    const { currentTarget } = event;
    move(category, target);
    // Scroll after rendering, because the category may have moved past a long one.
    requestAnimationFrame(() => scrollIntoView(currentTarget));
  };
  const dropMark = ({ id }: ChatCategory): string => {
    if (!drag || drag.target?.id !== id || drag.dragged.id === id || !isCategories(groups))
      return "";
    return `is-dragging ${isAbove(groups, id, drag.dragged.id) ? "drop-top" : "drop-bottom"}`;
  };
  /** Stops the event, because the page would offer to send files. */
  const own = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    event.stopPropagation();
    act(event);
  };
  /** Only accepts categories. Files that are dragged over a heading are handled by the page. */
  const dropTarget = (category: ChatCategory) =>
    drag && {
      onDragOver: own((event) => {
        event.preventDefault();
        if (drag.target !== category) setDrag({ ...drag, target: category });
      }),
      onDrop: own(() => {
        if (drag.target) move(drag.dragged, drag.target);
      }),
      onDragEnd: own(() => setDrag(null)),
    };
  const renderHeading = (group: Group, list: GroupList<Chat>) => {
    const category = isCategories(groups) ? groups.find(({ id }) => id === group.id) : undefined;
    if (!category) return null;
    const toggle = { onClick: list.handleHeadingClick };
    const onKeyDown = (event: KeyboardEvent<HTMLElement>) => moveByKey(event, category);
    const button = {
      ...pressable<HTMLElement>({ ...toggle, onKeyDown }, "button"),
      "aria-expanded": list.isExpand,
    };
    const title = category.title || lang.string("chats.menu.group.other");
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button
      <header
        className={classes("heading group-toggle", dropMark(category))}
        draggable
        onClick={toggle.onClick}
        onContextMenu={(event) =>
          showContextMenu("chats.menu.group", { group: category, event, type: "group" })
        }
        onDragStart={own(() => {
          // The browser cancels a drag if its element changes during `dragstart`.
          setTimeout(() => setDrag({ dragged: category }));
        })}
        {...dropTarget(category)}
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
        forceCollapse={drag !== null}
        showMoreText={lang.string("common.clickShowMoreFormat")}
      />
      {children}
    </div>
  );
}
