/** The chats in the main window: opening and closing, send boxes, menus and commands. */
import { ChatMenuType } from "@/constants";
import { asStop, events, type Stop } from "@/core/events";
import type { FileData } from "@/core/files/file-data";
import { onFileSaved } from "@/core/files/files-ui";
import type { ChatType } from "@/core/im/chat";
import {
  activeNextChatOnMenu,
  getActiveChatGid,
  isActiveChat,
  isOpenedActiveChat,
  setActiveChat,
} from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import {
  EVENT_DISMISSED_CHAT,
  EVENT_MERGED_CHAT,
  onChatActionChanged,
} from "@/core/im/im-server/events";
import { sendMessageToChat } from "@/core/im/im-server/share-messages";
import {
  emitChatSendboxFocus,
  mentionMemberInSendbox,
  onChatSendboxFocus,
  onSendContentToChat,
  onSuggestSendImage,
  sendContentToChat,
} from "@/core/im/send-box-bridge";
import { unsentWords } from "@/core/im/unsent-words";
import { delay } from "@/utils/delay";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { PERF, PERF_MARK, setPerfCommandHandlers } from "@/utils/perf";
import { registerIMCommands } from "./commands";
import { followLostHistory } from "./lost-history";
import { registerIMMenus } from "./menus";
import { chatExitConfirm, chatRenamePrompt, createGroupChat } from "./prompts";
import {
  getActivatedCacheChatsGID,
  initChatViewCache,
  isChatsCacheChanged,
  setChatCacheState,
  takeOutChatCacheState,
} from "./view-cache";

export { sendMessageToChat } from "@/core/im/im-server/share-messages";
export * from "@/core/im/send-box-bridge";
export * from "./capture-to-chat";
export * from "./mention-candidates";
export * from "./prompts";
export {
  createCatureScreenContextMenuItems,
  createFileServerContextMenuItems,
} from "./send-box-menus";
export { sendFilesToChat } from "./send-files-to-chat";
export * from "./show-message";
export * from "./view-cache";

const leaveChat = (gid: string): boolean => activeNextChatOnMenu({ lastChatGid: gid });

/** Opens a chat that the user has joined, and leaves one that is removed from the list. */
const followChatActions = (): Stop =>
  asStop(
    onChatActionChanged((chat, action, value) => {
      const { gid } = chat;
      if (value && action === "join" && chat.public) setActiveChat(gid);
      else if (value ? action === "hide" || action === "freeze" : action === "join") leaveChat(gid);
    }),
    // Whoever is writing there stays, or the rest of the sentence would go to the next chat.
    events.on(EVENT_DISMISSED_CHAT, (gid) => {
      if (isActiveChat(gid) && !unsentWords.drafts.gids.includes(gid)) leaveChat(gid);
    }),
    // The draft moves to the other group, because nobody reads messages in the old one.
    events.on(EVENT_MERGED_CHAT, (gid, into) => {
      unsentWords.drafts.move(gid, into);
      if (isOpenedActiveChat(gid)) setActiveChat(into);
    }),
  );

/** Counts saved files of chats that aren't open, for display in the chat list. */
function noteSavedFile(_path: string, { cgid }: Pick<FileData, "cgid">): void {
  const chat = cgid && !isOpenedActiveChat(cgid) ? chatsStore.peekCacheItem(cgid) : undefined;
  if (!chat) return;
  chat.fileSavedNoticeCount++;
  chatsStore.store(chat);
}

/** Opens several chats in a row for performance measurements. */
async function openTestChats(count = 10, type?: ChatType, text = "perf test."): Promise<number> {
  const test = { sortRules: "recentFirst", limit: count };
  const chats = chatsStore.queryChats((chat) => !type || chat.type === type, test);
  for (const { gid } of chats) {
    try {
      PERF_MARK(`activeChatBegin_${gid}`);
      setActiveChat(gid, { menu: ChatMenuType.recents });
      await delay(500);
      if (!text) continue;
      await delay(1500);
      sendContentToChat(text, { cgid: gid });
      await delay(500);
      const view = document.getElementById(`chat-view-${gid.replace("&", "_")}`);
      view?.querySelector<HTMLElement>(".app-chat-sendbox-send-btn")?.click();
    } catch (error) {
      console.error("Chat open error for chat", gid, error);
    }
  }
  return chats.length;
}

/** Must only be called once per main window. */
export function initImUI(): Stop {
  registerIMMenus();
  registerIMCommands();
  registerExtensionAPI({ name: "im.sendContentToChatSendbox", level: 2, func: sendContentToChat });
  if (PERF) setPerfCommandHandlers({ openTestChats });
  return asStop(
    initChatViewCache(),
    followChatActions(),
    followLostHistory(),
    onFileSaved(noteSavedFile),
  );
}

const imUI = {
  setActiveChat,
  isActiveChat,
  getActiveChatGid,
  getActivatedCacheChatsGID,
  chatExitConfirm,
  chatRenamePrompt,
  createGroupChat,
  sendContentToChat,
  mentionMemberInSendbox,
  onSendContentToChat,
  onSuggestSendImage,
  sendMessageToChat,
  emitChatSendboxFocus,
  onChatSendboxFocus,
  isChatsCacheChanged,
  setChatCacheState,
  takeOutChatCacheState,
};
export default imUI;
