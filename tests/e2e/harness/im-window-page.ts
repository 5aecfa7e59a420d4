/**
 * The chat modules of a main window, with notifications, menus and commands but no interface. Tests
 * load this bundle into an empty page.
 */
import { initIM } from "@/core/im";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import * as im from "@/core/im/im-server";
import { initLang } from "@/core/lang";
import { getCurrentNotice } from "@/core/notice";
import { startServices } from "@/core/runtime/services";
import * as session from "@/core/server";
import { setRoutePath } from "@/core/ui/router";

startServices();

const findChat = (gid: string) => {
  const chat = chatsStore.peekCacheItem(gid);
  if (!chat) throw new Error(`This client has no chat "${gid}".`);
  return chat;
};

const members = {
  ready: initLang().then(initIM),
  ...session,
  im,
  findChat,

  /** Opens a chat like a click in the list. */
  open: (gid: string): void => void setRoutePath("chats", "recents", gid),

  /** Undefined until the chats are loaded and the badge is up to date. */
  describe(gid: string) {
    const chat = chatsStore.peekCacheItem(gid);
    const badge = getCurrentNotice()?.count;
    const isSettled = chatMessagesStore.isReady && badge === chatsStore.getUnreadMessageCount();
    if (!isSettled || !chat) return undefined;
    const { name, mute, star, hidden, frozen, unreadMessagesCount: unread, pinnedMessages } = chat;
    return { name, mute, star, hidden, frozen, unread, pinned: [...pinnedMessages], badge };
  },

  findMessage: (id: number) => chatMessagesStore.getMessage(id),
};

declare global {
  var imWindow: typeof members;
}
globalThis.imWindow = members;
