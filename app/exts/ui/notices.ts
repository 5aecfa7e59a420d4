/** How extensions reach the user: notifications, badges and a request for attention. */
import config from "@/config";
import type { RawValues } from "@/core/db/entity";
import { NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { type ChatMessage, TYPES } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import type { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { getAppExt, getExt, triggerExtensionChange } from "@/exts/exts";
import platform from "@/platform";
import type { DesktopNotification } from "@/platform/common/notification";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { readAppRoute } from "./app-route";

const find = (extension: Extension | string): Extension | undefined =>
  typeof extension === "string" ? getExt(extension) : extension;

/**
 * Adds what the extension declares about a sender. The name is stored, because lists show it without
 * asking the extension.
 */
function describeSender(extension: Extension, given: unknown): object {
  const sender = isRecord(given) ? given : { id: given };
  const declared = extension.getNotificationSender(String(sender.id));
  const { displayName, realname, name, id } = { ...sender, ...declared };
  return { ...sender, ...declared, realname: displayName || realname || name || id };
}

/**
 * Adds a message to the user's notifications. It stays on this computer.
 *
 * @param content the text, or members of a notification
 */
export function sendLocalNotification(
  extensionOrName: Extension | string,
  content: string | RawValues,
): readonly ChatMessage[] | undefined {
  const extension = find(extensionOrName);
  if (!extension) return undefined;
  const { name, displayName, icon, accentColor, version } = extension;
  const given = typeof content === "string" ? { content } : content;
  const message = {
    cgid: NOTIFICATION_CHAT_GID,
    contentType: "text",
    date: Date.now(),
    gid: crypto.randomUUID(),
    ...given,
    sender: given.sender
      ? describeSender(extension, given.sender)
      : {
          id: `ext-${name}`,
          realname: displayName,
          avatar: icon,
          accentColor,
          url: `!showExtensionDialog/${encodeURIComponent(name)}`,
        },
    type: TYPES.notification,
    data: { ext: name, extVer: version },
    id: 0,
    user: 0,
  };
  return chatMessagesStore.store(message, { isNews: true });
}

/** @param content the text, or the options of the notification */
export async function showDesktopNotification(
  extensionOrName: Extension | string,
  content: string | Partial<DesktopNotification>,
): Promise<void> {
  const extension = find(extensionOrName);
  if (!extension) return;
  const { displayName, icon } = extension;
  const options = typeof content === "string" ? { body: content } : content;
  await platform.call("notify.showNotification", {
    ...options,
    title: options.title ?? displayName,
    // The system can't show icons of the icon font.
    icon: icon.startsWith("mdi") ? `${config.media["image.path"]}icon.png` : icon,
  });
}

/** Whether the window shows an app, or one of its pages. */
function isShown({ name }: AppExtension): boolean {
  const id = readAppRoute()?.id;
  return id === name || Boolean(id?.startsWith(`${name}@`));
}

/** Sets the number in the badge of an app. While the app is shown, most have none. */
export function updateNoticeBadge(appOrName: AppExtension | string, count: number): void {
  const app = typeof appOrName === "string" ? getAppExt(appOrName) : appOrName;
  if (!app) return;
  app.noticeCount = app.muteNoticeOnActive && isShown(app) ? 0 : count;
  app.saveData();
  triggerExtensionChange(app);
}

/** Removes the number of an app that somebody looks at. */
export function clearNotices(app: AppExtension): void {
  if (app.muteNoticeOnActive && app.hasNotice) updateNoticeBadge(app, 0);
}

/** Sets the text at the application's icon in the dock or the taskbar. */
export function setBadgeLabel(extension: Extension | string, label: string | false): void {
  if (find(extension)) void platform.call("notify.setBadgeLabel", label);
}

registerExtensionAPI({
  name: "notification.sendLocalNotification",
  level: 5,
  func(content: string | RawValues) {
    return sendLocalNotification(this.name, content)?.map(({ proxy }) => proxy);
  },
});
registerExtensionAPI({
  name: "notification.setAppBadge",
  level: 5,
  func(count: number) {
    updateNoticeBadge(this.name, Number(count) || 0);
  },
});
registerExtensionAPI({
  name: "notification.showDesktopNotification",
  level: 5,
  func(options: string | Partial<DesktopNotification>) {
    return showDesktopNotification(this.name, options);
  },
});
registerExtensionAPI({
  name: "notification.requestAttention",
  level: 5,
  func: () => platform.call("notify.requestAttention"),
});
