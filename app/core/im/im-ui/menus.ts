/** Registers the context menus of chats and messages. */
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

/** Permission level that extensions need to add items. */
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

/** Extensions can't add items to these menus. */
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
