/**
 * Notifies the user of new messages: sound, unread count on badge and tray icon, and desktop
 * notifications. Also marks the open chat read when the window gets the focus.
 */
import { closePictures } from "@/components/picture-layer";
import config from "@/config";
import { ChatMenuType } from "@/constants";
import { remoteEvents } from "@/constants/remote-events";
import { asStop, type Stop } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import {
  getActiveChatGid,
  isActiveChat,
  isChatsAppActive,
  onActiveChat,
  setActiveChat,
} from "@/core/im/chat-active-state";
import { getOtherMemberInOne2OneChat } from "@/core/im/chat-helper";
import { type ChatMessage, isLocalMessageID } from "@/core/im/chat-message";
import { isNotificationMessage } from "@/core/im/chat-message/kinds";
import { getChatMessageSender, getChatMessageSummaryText } from "@/core/im/chat-message-helper";
import {
  subscribeReceiveNewMessages,
  subscribeUnreadMessagesChange,
} from "@/core/im/chat-message-notice";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { getOpenedChat, isWindowFocused } from "@/core/im/opened-chat";
import { lang, onLangChange } from "@/core/lang";
import { getMemberAvatar } from "@/core/members/member-helper";
import {
  isMatchWindowCondition,
  type NotificationOptions,
  playNoticeSound,
  requestAttention,
  setChatsPageTest,
  updateNotice,
} from "@/core/notice";
import { describeUser, getCurrentUser, onUserConfigChange } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";
import { QuietTimer } from "@/utils/quiet-timer";

const PAUSE = 200;
/** Limits the delay if messages arrive without a pause. */
const LONGEST_WAIT = 1000;

/**
 * The newest messages that were already checked for a notification. Notifications of extensions have
 * local ids, which are higher than those of all messages, so they are compared separately.
 */
const lastNotified = { server: 0, local: 0 };
/** The account of these messages. */
let notifiedAccount = "";

const originOf = (id: number) => (isLocalMessageID(id) ? "local" : "server");
const isNotified = (id: number): boolean => id <= lastNotified[originOf(id)];

interface Unread {
  readonly total: number;
  /** Newest unread messages of the chats without a notification. */
  readonly newestIds: readonly number[];
  /** Newest unread announcement without a notification. 0 if there is none. */
  readonly bulletinId: number;
}

const isUnread = (chat: Chat, id: number): boolean => {
  const message = chatMessagesStore.peekCacheItem(id);
  return message !== undefined && chat.isUnreadMessage(message.index);
};

function countUnread(tracksBulletins: boolean): Unread {
  let total = 0;
  const newestIds: number[] = [];
  let bulletinId = 0;
  const seen = isWindowFocused() ? getOpenedChat() : null;
  const isActiveOnly = config.ui["chat.muteOnChatNotActive"];
  for (const chat of chatsStore.isReady ? chatsStore.getUnreadChats() : []) {
    const { gid } = chat;
    if (gid === seen || chat.mute || chat.isDismissed || (isActiveOnly && !isActiveChat(gid)))
      continue;
    const newest = `${gid}@${chat.newestUnreadMessageIndex}`;
    const newestId = chatMessagesStore.unionIdMap.get(newest) ?? 0;
    if (!isNotified(newestId)) newestIds.push(newestId);
    for (const { id } of tracksBulletins ? chat.bulletins : []) {
      if (!isNotified(id) && id > bulletinId && isUnread(chat, id)) bulletinId = id;
    }
    total += chat.unreadMessagesCount;
  }
  return { total, newestIds, bulletinId };
}

/** Only closes pictures. Dialogs remain open, because they may contain input. */
function openChat(gid: string): void {
  closePictures();
  setActiveChat(gid, { menu: ChatMenuType.recents });
}

async function showWindow(): Promise<void> {
  await platform.call("ui.setFullScreen", false);
  await platform.call("ui.showAndFocusWindow");
}

function titleOf(message: ChatMessage, chat: Chat): string {
  if (isNotificationMessage(message)) return message.senderName;
  const { displayName } = getChatMessageSender(message);
  if (chat.isNotification) return displayName;
  return chat.isOne2One
    ? lang.format("notification.memberSays.format", displayName)
    : lang.format("notification.memberSaysInGroup.format", displayName, chat.name);
}

function describeMessage(message: ChatMessage | undefined): NotificationOptions | undefined {
  const chat = message && chatsStore.peekCacheItem(message.cgid);
  if (!chat || message.isInLocal || message.retracted) return undefined;
  const icon = chat.isOne2One ? getMemberAvatar(getOtherMemberInOne2OneChat(chat)) : null;
  return {
    title: titleOf(message, chat),
    body: getChatMessageSummaryText(message),
    ...(icon && { icon }),
    click() {
      openChat(chat.gid);
      return showWindow();
    },
  };
}

const describeTotal = (total: number): string =>
  lang.format("notification.receviedMessages.format", total);

function chooseNotification(
  { total, newestIds, bulletinId }: Unread,
  { config: settings }: User,
): NotificationOptions | undefined {
  if (!settings.enableWindowNotification) return undefined;
  const isWanted =
    platform.isBrowser || isMatchWindowCondition(settings.windowNotificationCondition);
  if (!isWanted) return undefined;
  const id = bulletinId || Math.max(0, ...newestIds);
  if (id === 0) return undefined;
  return settings.safeWindowNotification
    ? { title: describeTotal(total), click: showWindow }
    : describeMessage(chatMessagesStore.getMessage(id));
}

function computeChatNotice(): void {
  const user = getCurrentUser();
  if (!user?.isOnline) return;
  const { config: settings, identify } = user;
  // Message ids start at 1 on each server.
  if (notifiedAccount !== identify) Object.assign(lastNotified, { server: 0, local: 0 });
  notifiedAccount = identify;
  const tracksBulletins =
    !settings.safeWindowNotification &&
    isMatchWindowCondition(config.ui["chat.bulletinNotificationCondition"]);
  const unread = countUnread(tracksBulletins);
  const { total, newestIds, bulletinId } = unread;
  const notification = chooseNotification(unread, user);
  for (const id of [...newestIds, bulletinId]) {
    lastNotified[originOf(id)] = Math.max(lastNotified[originOf(id)], id);
  }
  const flash =
    total > 0 && settings.flashTrayIcon && isMatchWindowCondition(settings.flashTrayIconCondition);
  updateNotice({
    count: total,
    ...(notification && { notification }),
    tray: { label: total > 0 ? describeTotal(total) : "", flash },
    userInfo: describeUser(user),
  });
}

const recomputing = new QuietTimer(computeChatNotice, {
  pause: PAUSE,
  longestWait: LONGEST_WAIT,
});

/** Updates badge, tray icon and notification after a short delay. */
export const updateChatNotice = (): void => recomputing.restart();

function soundNewMessages(): void {
  const user = getCurrentUser();
  if (!user) return;
  const { enableSound, muteOnUserIsBusy, playSoundCondition } = user.config;
  const isQuiet = muteOnUserIsBusy && (user.isBusy || user.isInMeeting);
  if (enableSound && !isQuiet && isMatchWindowCondition(playSoundCondition)) playNoticeSound();
  if (!platform.call("ui.isWindowOpen")) requestAttention();
}

function getActiveChat(): Chat | undefined {
  const gid = getActiveChatGid();
  return gid ? chatsStore.peekCacheItem(gid) : undefined;
}

/** A window that starts hidden opens a chat by itself, which nobody has read. */
function markOpenedChatRead(gid: string): void {
  if (platform.call("ui.isWindowOpen")) chatsStore.muteChatUnreadMessages(gid);
}

function handleFocus(): void {
  const chat = isChatsAppActive() ? getActiveChat() : undefined;
  if (chat && (chat.hasUnreadMessages || chat.fileSavedNoticeCount > 0)) {
    chatsStore.muteChatUnreadMessages(chat.gid);
  }
  // A setting lets the tray icon flash only while the window isn't in front.
  updateChatNotice();
}

/** Opens the newest unread chat when the user opens the window from the tray. */
function openUnreadChat(): void {
  if (getActiveChat()?.hasUnreadMessages) return;
  const chat = chatsStore.getLastChatWithUnreadMessages();
  if (chat) openChat(chat.gid);
}

/** Must only be called once per main window. */
export function initIMNotice(): Stop {
  const focusing = new QuietTimer(handleFocus, { pause: PAUSE });
  const openFromTray = remoteEvents.REQUEST_OPEN_FROM_TRAY;
  if (platform.isDesktop) shellAPI.ipc.on[openFromTray](openUnreadChat);
  return asStop(
    () => platform.isDesktop && shellAPI.ipcOff(openFromTray, openUnreadChat),
    setChatsPageTest(isChatsAppActive),
    subscribeReceiveNewMessages(soundNewMessages),
    subscribeUnreadMessagesChange(updateChatNotice),
    onLangChange(updateChatNotice),
    onUserConfigChange(updateChatNotice),
    onActiveChat(markOpenedChatRead),
    ...(platform.has("ui.onWindowFocus")
      ? [platform.call("ui.onWindowFocus", () => focusing.restart())]
      : []),
  );
}
