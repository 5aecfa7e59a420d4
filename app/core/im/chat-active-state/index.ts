/** Which chat the user has open. The window's route says it; nothing else keeps it. */
import { ChatMenuType } from "@/constants";
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";
import { setOpenedChatTest } from "@/core/im/opened-chat";
import {
  getRoutePathArray,
  isRoutePathMatch,
  onRoutePathChange,
  setRoutePath,
} from "@/core/ui/router";

/** A list of chats as a route names it; views may add their own. */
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

/** The chat that was open last: also while the user looks at something else than the chats. */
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
  /** How the chat list brings the chat into view: words with commas between them. */
  readonly autoScrollBehavior?: string;
}

/** Opens a chat; false when it is open in that list already. */
export function setActiveChat(
  gid: string,
  { menu = menuType, autoScrollBehavior }: SetActiveChatOptions = {},
): boolean {
  if (isRoutePathMatch(CHATS, menu, gid)) return false;
  if (autoScrollBehavior) setRoutePath(CHATS, menu, gid, { autoScrollBehavior });
  else setRoutePath(CHATS, menu, gid);
  return true;
}

export interface NextChatOptions {
  /** Do nothing unless `lastChatGid` is the active chat. */
  readonly onlyLastChatIsActive?: boolean;
  readonly menu?: ChatMenu;
  /** The chat that goes away. */
  readonly lastChatGid?: string;
  readonly openChatsIfNeed?: boolean;
}

const isChatItem = (element: Element | null | undefined): element is HTMLElement =>
  element instanceof HTMLElement && element.classList.contains(MENU_ITEM_CLASS);

/** The neighbour of a chat in the visible list: the one above it, else the one below, else the first. */
function findNeighbour(list: Element, gid: string | null): string | undefined {
  const items = [...list.getElementsByClassName(MENU_ITEM_CLASS)].filter(isChatItem);
  const item = items.find(({ dataset }) => dataset.gid === gid);
  const near = [item?.previousElementSibling, item?.nextElementSibling].find(isChatItem);
  return (near ?? items.find((other) => other !== item))?.dataset.gid;
}

/** Opens a neighbour of a chat that goes away; says whether there was one. */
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

/** Follows the window's route. */
export function startActiveChat(): Stop {
  const route = onRoutePathChange(followRoute);
  followRoute();
  return asStop(route, setOpenedChatTest(isOpenedActiveChat));
}
