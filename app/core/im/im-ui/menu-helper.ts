/** Helpers for the menus of chats and messages. */
import {
  getMenuItemsForContext,
  type MaybeMenuEntry,
  type MenuContext,
  tryAddDividerItem,
} from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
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
