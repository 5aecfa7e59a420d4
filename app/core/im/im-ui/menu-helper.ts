/** Helpers for the menus of chats and messages. */
import { showToast } from "@/components/messager";
import {
  getMenuItemsForContext,
  type MaybeMenuEntry,
  type MenuContext,
  tryAddDividerItem,
} from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { isRefusal } from "@/core/im/chat-messages-store/request-failures";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { isUserOnline } from "@/core/profile";
import { Member } from "@/core/profile/member";
import platform from "@/platform";

declare module "@/core/context-menu" {
  interface MenuContext {
    chat?: Chat | string | null;
    message?: ChatMessage | number | null;
    member?: Member | number;
  }
}

export type MenuEntries = MaybeMenuEntry[];

/**
 * Runs the action of a menu item. If it fails, shows the error and returns undefined.
 *
 * @param tellsRefusal false if the server's message is already shown elsewhere
 */
export async function perform<Answer>(
  operation: () => Answer,
  tellsRefusal = true,
): Promise<Awaited<Answer> | undefined> {
  try {
    return await operation();
  } catch (error) {
    console.warn("The action of a menu item has failed.", error);
    if (error === undefined || (!tellsRefusal && isRefusal(error))) return undefined;
    const text = lang.error(isUserOnline() ? error : "SOCKET_CLOSE_ABNORMAL");
    showToast(text, { type: "danger", autoHide: true });
    return undefined;
  }
}

/** Returns the items of another menu, for including them in this one. */
export const includeMenu = (name: string, context: MenuContext): MenuEntries => {
  // The items for links and selected text are added by the outer menu.
  const options = { ...context.options, linkTarget: false, copySelect: false };
  return getMenuItemsForContext(name, { ...context, options }, false);
};

/** Joins menus with dividers between them. Empty menus are skipped. */
export function joinMenus(...menus: readonly MenuEntries[]): MenuEntries {
  const entries: MenuEntries = [];
  for (const menu of menus) {
    const shown = menu.filter(Boolean);
    if (shown.length > 0) tryAddDividerItem(entries);
    entries.push(...shown);
  }
  return entries;
}

export const findChat = ({ chat }: MenuContext): Chat | undefined =>
  typeof chat === "string" ? chatsStore.peekCacheItem(chat) : (chat ?? undefined);

export const canCopy = (): boolean => platform.has("clipboard.writeText");

export const copyText = (text: string): void => platform.call("clipboard.writeText", text);

/** Copies text and HTML if the clipboard supports both. */
export function copyRich(text: string, html: string): void {
  if (platform.has("clipboard.write")) platform.call("clipboard.write", { text, html });
  else if (platform.has("clipboard.writeHTML")) platform.call("clipboard.writeHTML", html);
  else copyText(text);
}

export const findMember = ({ member }: MenuContext): Member | undefined =>
  member instanceof Member ? member : membersStore.peekCacheItem(member ?? 0);
