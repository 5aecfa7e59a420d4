/** Chat views that are available to extensions. */
import ChatHistory from "@/views/history/chat-history";
import ChatsHistory from "@/views/history/chats-history";
import * as ChatsHistoryDialog from "@/views/history/chats-history-dialog";
import ChatAvatar from "./chat-avatar";
import * as ChatChangeFontPopover from "./chat-change-font-popover";
import ChatCommittersSetting from "./chat-committers-setting";
import * as ChatCommittersSettingDialog from "./chat-committers-setting-dialog";
import * as ChatCreateDialog from "./chat-create-dialog";
import ChatHeader from "./chat-header";
import * as ChatInviteDialog from "./chat-invite-dialog";
import ChatJoinPublic from "./chat-join-public";
import ChatListItem from "./chat-list-item";
import ChatMessages from "./chat-messages";
import ChatSendbox from "./chat-sendbox";
import * as ChatShareDialog from "./chat-share-dialog";
import ChatSidebar from "./chat-sidebar";
import ChatSidebarFiles from "./chat-sidebar/chat-sidebar-files";
import ChatSidebarPeoples from "./chat-sidebar/chat-sidebar-peoples";
import ChatSidebarProfile from "./chat-sidebar/chat-sidebar-profile";
import * as ChatTipPopover from "./chat-tip-popover";
import ChatTitle from "./chat-title";
import ChatView from "./chat-view";
import ChatsCache from "./chats-cache";
import ChatsDndContainer from "./chats-dnd-container";
import Index from "./index";
import Menu from "./menu";
import MenuList from "./menu-list";
import MenuSearchList from "./menu-search-list";
import MessageBroadcast from "./message-broadcast-item";
import MessageContentFile from "./message-content/message-content-file";
import MessageContentMedia from "./message-content/message-content-media";
import MessageContentText from "./message-content/message-content-text";
import MessageDivider from "./message-divider-item";
import MessageList from "./message-list";
import MessageListItem from "./message-list-item";
import * as MessagesPreviewDialog from "./messages-preview-dialog";

export default {
  ChatAvatar,
  ChatTipPopover,
  ChatChangeFontPopover,
  ChatTitle,
  ChatCommittersSettingDialog,
  ChatView,
  ChatCommittersSetting,
  ChatsCache,
  ChatCreateDialog,
  ChatsDndContainer,
  ChatsHistoryDialog,
  ChatsHistory,
  ChatHeader,
  ChatHistory,
  Index,
  ChatInviteDialog,
  MenuSearchList,
  MenuList,
  ChatJoinPublic,
  Menu,
  ChatListItem,
  MessageBroadcast,
  ChatMessages,
  MessageContentFile,
  MessageContentMedia,
  ChatSendbox,
  MessageContentText,
  ChatSidebarFiles,
  MessageDivider,
  ChatSidebarPeoples,
  MessageListItem,
  ChatSidebarProfile,
  MessageList,
  ChatSidebar,
  MessagesPreviewDialog,
  ChatShareDialog,
};
