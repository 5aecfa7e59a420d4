/**
 * Fills `chathistoryAPI` with the main window's stores and functions. Also imported by tests of
 * views.
 */
import { type CommandArgs, executeCommand } from "@/core/commander";
import type { Conference } from "@/core/conference/conference";
import {
  conferenceGetByNumber,
  ignoreConference,
  joinConference,
} from "@/core/conference/conference-api";
import { conferenceStore, onConferenceUpdate } from "@/core/conference/conference-store";
import { getContextMenuItems, showContextMenu } from "@/core/context-menu";
import { db } from "@/core/db";
import { dialogs } from "@/core/dialogs";
import { events } from "@/core/events";
import { getFileMenuItems } from "@/core/files/file-menus";
import { filesNetwork } from "@/core/files/files-network";
import {
  type FileReference,
  filesStore,
  getFileData,
  getP2pFilePath,
  setP2pFilePath,
} from "@/core/files/files-store";
import {
  downloadFileToCache,
  editOfficeFile,
  getFileNetworkErrorMessage,
  openFile,
  previewOfficeFile,
  saveFile,
  showFileInFolder,
} from "@/core/files/files-ui";
import { setActiveChat } from "@/core/im/chat-active-state";
import {
  getChatMessageSummaryText,
  getRenderFilterVersion,
  renderChatMessageContent,
  subscribeRenderFilter,
} from "@/core/im/chat-message-helper";
import { getFetchingTask } from "@/core/im/chat-messages-history";
import {
  abortSyncHistory,
  offFetchingHistoryEvent,
  onFetchingHistory,
  onFinishFetchingHistory,
} from "@/core/im/chat-messages-history/fetch-history-events";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { searchChatsMessagesInDatabase } from "@/core/im/chat-messages-search";
import {
  chatMessagesStore,
  isMessagePinnedInChat,
  queryMessagesCountFromDatabase,
  queryMessagesFromDatabase,
} from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { chatTypingChannel } from "@/core/im/im-chat-typing";
import { isWindowOpenAndFocused, onWindowFocusChange } from "@/core/im/opened-chat";
import { lang } from "@/core/lang";
import { deptsStore } from "@/core/members/depts-store";
import { getMemberAvatar } from "@/core/members/member-helper";
import { membersStore } from "@/core/members/members-store";
import {
  getCurrentUser,
  getUserConfig,
  isCurrentUser,
  isUserOnline,
  onSwapUser,
  onUserConfigChange,
  onUserReconnect,
  onUserStatusChange,
} from "@/core/profile";
import { MainQueryClient } from "@/core/query-client";
import { socket } from "@/core/server/app-socket";
import { perform } from "@/core/server/perform";
import { openUrl, openUrlInBrowser } from "@/core/ui/url";
import { getUrlMeta } from "@/core/ui/url-meta";
import { getCardEntryUrl } from "@/utils/extension-runtime";
import { fillChathistoryAPI } from ".";

export const ownMembers = {
  Lang: lang,
  chatMessagesListStore,
  chatMessagesStore,
  chatTypingChannel,
  chatsStore,
  conferenceGetByNumber,
  conferenceStore,
  /** Menus of `showContextMenu` open in the main window. */
  contextMenu: { getContextMenuItems, showContextMenu },
  db,
  deptsStore,
  downloadFileToCache,
  events,
  file: { getFileData, getP2pFilePath, openFile, saveFile, setP2pFilePath, showFileInFolder },
  filesNetwork,
  filesStore,
  getCardEntryUrl,
  getChatMessageSummaryText,
  getCurrentUser,
  getFileMenuItems,
  getFileNetworkErrorMessage,
  getMemberAvatar,
  getRenderFilterVersion,
  getUrlMeta,
  getUserConfig,
  /** Downloads of complete histories. */
  history: {
    abortSyncHistory,
    getFetchingTask,
    offFetchingHistoryEvent,
    onFetchingHistory,
    onFinishFetchingHistory,
  },
  ignoreConference,
  isCurrentUser,
  isMessagePinnedInChat,
  isUserOnline,
  isWindowOpenAndFocused,
  joinConference,
  mainQueryClient: MainQueryClient,
  membersStore,
  onConferenceUpdate,
  onSwapUser,
  onUserConfigChange,
  onUserReconnect,
  onUserStatusChange,
  onWindowFocusChange,
  openInCollabora: (file: FileReference, edit = false): void =>
    edit ? editOfficeFile(file) : previewOfficeFile(file),
  openUrl,
  openUrlInBrowser,
  preview: {
    openMindMapWindow: (...about: CommandArgs<"openMindMapWindow">) =>
      perform(() => executeCommand("openMindMapWindow", ...about)),
    openTextEditorWindow: (...about: CommandArgs<"openTextEditor">) =>
      perform(() => executeCommand("openTextEditor", ...about)),
    openWebviewWindow: (...about: CommandArgs<"openWebviewWindow">) =>
      perform(() => executeCommand("openWebviewWindow", ...about)),
    showChatMessageImagePreivew: (cgid: string, messageID: number, options?: object) =>
      perform(() => executeCommand("viewChatMessageImage", cgid, messageID, options)),
    showMediaPreviewWindow: (...media: CommandArgs<"viewMedia">) =>
      perform(() => executeCommand("viewMedia", ...media)),
  },
  queryMessagesCountFromDatabase,
  queryMessagesFromDatabase,
  renderChatMessageContent,
  searchChatsMessagesInDatabase,
  setActiveChat,
  showConferenceDetailDialog: (conference: Conference): unknown =>
    perform(() => dialogs.showConferenceDetailDialog(conference)),
  socket,
  subscribeRenderFilter,
};

fillChathistoryAPI(ownMembers);
