/** The active chat. It is only determined by the window's route. */
import { ChatMenuType } from "@/constants";
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";
import { setOpenedChatSource } from "@/core/im/opened-chat";
import {
  announceRoute,
  getRoutePathArray,
  isRoutePathMatch,
  onRoutePathChange,
  setRoutePath,
} from "@/core/ui/router";

/** Name of a chat list in the route. Views can add their own. */
export type ChatMenu = ChatMenuType | (string & {});

declare module "@/core/events" {
  interface EventMap {
    "chat.active": [gid: string, menu: ChatMenu];
  }
}

const EVENT_ACTIVE_CHAT = "chat.active";
const CHATS = "chats";
const MENU_LIST_ID = "appChatsMenuList";
const MENU_ITEM_CLASS = "app-menu-chat-item";

let activeGid: string | null = null;
let menuType: ChatMenu = ChatMenuType.recents;
let section: string | null = null;

/** Returns the chat that was opened last, even if the user has left the chats page. */
export const getActiveChatGid = (): string | null => activeGid;

export const getChatMenuType = (): ChatMenu => menuType;

export const isChatsAppActive = (): boolean => section === CHATS;

export const isOpenedActiveChat = (gid: string): boolean => isRoutePathMatch(CHATS, "*", gid);

export const isActiveChat = (gid: string): boolean => gid === activeGid || isOpenedActiveChat(gid);

export const onActiveChat = (
  listener: (gid: string, menu: ChatMenu) => unknown,
): EventSubscriptionId => events.on(EVENT_ACTIVE_CHAT, listener);

export interface SetActiveChatOptions {
  readonly menu?: ChatMenu;
  /** How the chat list scrolls to the chat: words separated by commas. */
  readonly autoScrollBehavior?: string;
}

/** Opens a chat. Returns false if it is already open in that list. */
export function setActiveChat(
  gid: string,
  { menu = menuType, autoScrollBehavior }: SetActiveChatOptions = {},
): boolean {
  if (isRoutePathMatch(CHATS, menu, gid)) return false;
  if (autoScrollBehavior) setRoutePath(CHATS, menu, gid, { autoScrollBehavior });
  else setRoutePath(CHATS, menu, gid);
  // Otherwise a letter typed right afterwards would go to the previous chat.
  announceRoute();
  return true;
}

export interface NextChatOptions {
  /** Do nothing unless `lastChatGid` is the active chat. */
  readonly onlyLastChatIsActive?: boolean;
  readonly menu?: ChatMenu;
  /** The chat that is removed. */
  readonly lastChatGid?: string;
  readonly openChatsIfNeed?: boolean;
}

const isChatItem = (element: Element | null | undefined): element is HTMLElement =>
  element instanceof HTMLElement && element.classList.contains(MENU_ITEM_CLASS);

/**
 * Returns the chat above the given one in the visible list, or else the one below, or the first.
 */
function findNeighbour(list: Element, gid: string | null): string | undefined {
  const items = [...list.getElementsByClassName(MENU_ITEM_CLASS)].filter(isChatItem);
  const item = items.find(({ dataset }) => dataset.gid === gid);
  const near = [item?.previousElementSibling, item?.nextElementSibling].find(isChatItem);
  return (near ?? items.find((other) => other !== item))?.dataset.gid;
}

/** Opens a neighbour of a removed chat. Returns false if there is none. */
export function activeNextChatOnMenu({
  onlyLastChatIsActive = true,
  menu = menuType,
  lastChatGid,
  openChatsIfNeed = false,
}: NextChatOptions = {}): boolean {
  if (onlyLastChatIsActive && lastChatGid && !isActiveChat(lastChatGid)) return false;
  if (!isRoutePathMatch(CHATS)) {
    if (!openChatsIfNeed) return false;
    setRoutePath(CHATS, menu, lastChatGid ?? "");
  }
  const list = document.getElementById(MENU_LIST_ID);
  const next = list && findNeighbour(list, lastChatGid ?? activeGid);
  if (!next) return false;
  setRoutePath(CHATS, menu, next);
  return true;
}

function followRoute(): void {
  const [first = "", menu, gid] = getRoutePathArray();
  section = first;
  if (first !== CHATS || !menu || !gid) return;
  menuType = menu;
  activeGid = gid;
  events.emit(EVENT_ACTIVE_CHAT, gid, menu);
}

function readOpenedChat(): string | undefined {
  const [first, , gid] = getRoutePathArray();
  return first === CHATS ? gid : undefined;
}

export function startActiveChat(): Stop {
  const route = onRoutePathChange(followRoute);
  followRoute();
  return asStop(route, setOpenedChatSource(readOpenedChat));
}
