/** Fills `chathistoryAPI` with the main window's own stores and functions. Tests of views import it, too. */
import { executeCommand } from "@/core/commander";
import { ignoreConference, joinConference } from "@/core/conference/conference-api";
import { getContextMenuItems, showContextMenu } from "@/core/context-menu";
import { events } from "@/core/events";
import { getFileMenuItems } from "@/core/files/file-menus";
import { filesNetwork } from "@/core/files/files-network";
import { filesStore } from "@/core/files/files-store";
import { downloadFileToCache, getFileNetworkErrorMessage } from "@/core/files/files-ui";
import { getChatMessageSummaryText, renderChatMessageContent } from "@/core/im/chat-message-helper";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { chatTypingChannel } from "@/core/im/im-chat-typing";
import { isWindowOpenAndFocused, onWindowFocusChange } from "@/core/im/opened-chat";
import { lang } from "@/core/lang";
import { deptsStore } from "@/core/members/depts-store";
import { getMemberAvatar } from "@/core/members/member-helper";
import { membersStore } from "@/core/members/members-store";
import {
  getCurrentUser,
  isCurrentUser,
  isUserOnline,
  onSwapUser,
  onUserReconnect,
  onUserStatusChange,
} from "@/core/profile";
import { openUrl } from "@/core/ui/url";
import { getUrlMeta } from "@/core/ui/url-meta";
import { fillChathistoryAPI } from ".";

export const ownMembers = {
  Lang: lang,
  chatMessagesStore,
  chatTypingChannel,
  chatsStore,
  /** A menu that `showContextMenu` shows opens in the main window. */
  contextMenu: { getContextMenuItems, showContextMenu },
  deptsStore,
  downloadFileToCache,
  events,
  filesNetwork,
  filesStore,
  getChatMessageSummaryText,
  getCurrentUser,
  getFileMenuItems,
  getFileNetworkErrorMessage,
  getMemberAvatar,
  getUrlMeta,
  ignoreConference,
  isCurrentUser,
  isUserOnline,
  isWindowOpenAndFocused,
  joinConference,
  membersStore,
  onSwapUser,
  onUserReconnect,
  onUserStatusChange,
  onWindowFocusChange,
  openUrl,
  preview: {
    showChatMessageImagePreivew: (cgid: string, messageID: number, options?: object) =>
      executeCommand("viewChatMessageImage", cgid, messageID, options),
  },
  renderChatMessageContent,
};

fillChathistoryAPI(ownMembers);
