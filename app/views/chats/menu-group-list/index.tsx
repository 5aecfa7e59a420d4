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

/** The settings name the kind of grouping between list and category; this list has but one. */
const STATES = ["groups", "undefined"] as const;

const isCategories = (groups: Groups): groups is readonly ChatCategory[] =>
  groups.length > 0 && !(groups[0] instanceof Chat);

/** Other clients of the account may change them too. */
const CATEGORY_SETTINGS = ["ui.chat.groups.categories", "ui.chat.groups.category.default"];

/** Nothing before the groups are there: categories would all seem empty, and start closed. */
const readGroups = (): Groups =>
  chatsStore.isReady || chatsStore.getGroupsChats(false).length > 0
    ? getGroupsChats("default", "category")
    : [];

/** Categories as they are now, or plain chats when there is but one category. */
function useGroups(langName: string | undefined): readonly [Groups, (groups: Groups) => void] {
  const [groups, setGroups] = useState<Groups>([]);
  // Categories that are new get their place in the settings, which drawing must not do.
  // The names of some are in the user's language.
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

/** The user's groups in categories that open, close and can be put in another order. */
export default function MenuGroupList({
  filter = "groups",
  activeChatId,
  className,
  children,
}: MenuListOfTypeProps) {
  const [lang, langName] = useLang();
  const [groups, setGroups] = useGroups(langName);
  const [drag, setDrag] = useState<Drag | null>(null);
  // There is no row to show before the groups are read.
  useScrollToChat((groups.length > 0 && activeChatId) || null);
  if (groups.length === 0) return null;
  /** Without headings, the way in for the keyboard. */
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
    // It may have gone past a long one.
    requestAnimationFrame(() => scrollIntoView(currentTarget));
  };
  const dropMark = ({ id }: ChatCategory): string => {
    if (!drag || drag.target?.id !== id || drag.dragged.id === id || !isCategories(groups))
      return "";
    return `is-dragging ${isAbove(groups, id, drag.dragged.id) ? "drop-top" : "drop-bottom"}`;
  };
  /** Unheard by the page, which would offer to send files. */
  const own = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    event.stopPropagation();
    act(event);
  };
  /** Files that are dragged over a heading stay the page's. */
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
          // The engine ends a drag whose element changes at once.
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
