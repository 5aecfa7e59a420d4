/** What a click on somebody's name offers: to write to them. */
import {
  addContextMenuCreator,
  getMenuItemsForContext,
  type MenuContext,
} from "@/core/context-menu";
import { getActiveChatGid } from "@/core/im/chat-active-state";

/** Links name a member as "#12". */
const readID = (value: unknown): number => Number(String(value ?? "").replace(/^#/, ""));

addContextMenuCreator({
  match: "member.profile",
  create({ params, member, chat, ...context }: MenuContext) {
    const shown = member ?? readID(Array.isArray(params) ? params[0] : 0);
    const about = { ...context, member: shown, chat: chat ?? getActiveChatGid() };
    return getMenuItemsForContext("chat.member", about, false);
  },
});
