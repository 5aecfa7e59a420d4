/** Mouse and keyboard events of rows in the chat lists. */
import type { MouseEvent } from "react";
import { showContextMenu } from "@/core/context-menu";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { moveBetween } from "@/views/common/row-keys";

/** Moves the focus between chats and category headings. */
export const moveBetweenRows = moveBetween(".app-menu-chat-item, .heading [aria-expanded]");

const gidOf = ({ target }: MouseEvent): string | undefined => {
  const row = target instanceof Element ? target.closest(".app-menu-chat-item") : null;
  return row instanceof HTMLElement ? row.dataset.gid : undefined;
};

export function showChatMenu(event: MouseEvent<HTMLElement>): void {
  const chat = gidOf(event);
  if (!chat) return;
  const list = event.currentTarget.closest<HTMLElement>(".app-menu-list");
  const menuType = list?.dataset.menuType ?? "";
  const viewType = menuType === "groups" ? "category" : "";
  showContextMenu("chat.menu", { event, chat, menuType, viewType });
}

/** Focuses the send box after a click on the chat that is already open. */
export function focusSendBoxOfOpenChat(event: MouseEvent<HTMLElement>): void {
  const isOpen =
    event.target instanceof Element && event.target.closest(".app-menu-chat-item.active");
  const cgid = gidOf(event);
  if (isOpen && cgid) sendContentToChat("", { cgid });
}
