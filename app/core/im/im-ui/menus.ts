/** Brings the menus of the chats into the registry, by the names under which views ask for them. */
import { addContextMenuCreator, type MenuContext } from "@/core/context-menu";
import {
  createAddMenu,
  createCategoryMenu,
  createChatActions,
  createChatMenu,
  createHistoryScopeMenu,
  createListsMenu,
  createMemberMenu,
  createSidebarMemberMenu,
} from "./chat-menus";
import { includeMenu, type MenuEntries } from "./menu-helper";
import {
  createBasicMenu,
  createCodeMenu,
  createConferenceCardMenu,
  createFetchHistoryMenu,
  createFileMenu,
  createImageMenu,
  createMessageMenu,
  createPinnedMenu,
  createSidebarFileMenu,
  createTextMenu,
  createUrlMenu,
} from "./message-menus";
import { createSendBoxToolbar, createSendButtonMenu } from "./send-box-menus";

type Create = (context: MenuContext) => MenuEntries;

/** The permission level that extensions need for adding to a menu. */
const API_LEVEL = 5;

const MENUS: Readonly<Record<string, Create>> = {
  "chat.actions": createChatActions,
  "chat.toolbar.more": (context) => includeMenu("chat.actions", context),
  "chat.sendbox.toolbar": createSendBoxToolbar,
  "chat.sendbox.sendButton": createSendButtonMenu,
  "chat.menu": createChatMenu,
  "chat.member": createMemberMenu,
  "chat.sidebar.member": createSidebarMemberMenu,
  "chat.sidebar.file": createSidebarFileMenu,
  "chats.menu.group": createCategoryMenu,
  "chats.menu": createListsMenu,
  "chats.sync.type.menu": createHistoryScopeMenu,
  "message.basic": createBasicMenu,
  "message.text": createTextMenu,
  "message.code": createCodeMenu,
  "message.conference-invite-card": createConferenceCardMenu,
  "message.image": createImageMenu,
  "message.url": createUrlMenu,
  "message.file": createFileMenu,
  message: createMessageMenu,
};

/** Closed to extensions. */
const OWN_MENUS: Readonly<Record<string, Create>> = {
  "menu.add": createAddMenu,
  "chat.pinned": createPinnedMenu,
  "chats.history.fetchAllButton": createFetchHistoryMenu,
};

export function registerIMMenus(): void {
  for (const [name, create] of Object.entries(MENUS)) {
    addContextMenuCreator(name, create, { apiLevel: API_LEVEL });
  }
  for (const [name, create] of Object.entries(OWN_MENUS)) addContextMenuCreator(name, create);
}
