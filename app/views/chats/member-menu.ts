/** What a click on somebody's name offers: to write to them. */
import {
  addContextMenuCreator,
  getMenuItemsForContext,
  type MenuContext,
} from "@/core/context-menu";
import { createOne2OneChatGid } from "@/core/im/chat";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";

/** Links name a member as "#12". */
const readID = (value: unknown): number => Number(String(value ?? "").replace(/^#/, ""));

addContextMenuCreator({
  match: "member.profile",
  create({ params, member, chat, ...context }: MenuContext) {
    const shown = member ?? readID(Array.isArray(params) ? params[0] : 0);
    const me = getCurrentUser();
    if (me && me.id === (typeof shown === "number" ? shown : shown.id)) {
      const url = `#/chats/recents/${createOne2OneChatGid(me.id, me.id)}`;
      return [{ id: "chat-active", label: lang.string("chat.sendMessage"), url }];
    }
    const about = { ...context, member: shown, chat: chat ?? getActiveChatGid() };
    return getMenuItemsForContext("chat.member", about, false);
  },
});
