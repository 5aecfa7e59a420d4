/**
 * Notifies the user by sound, badge, tray icon and desktop notification, as far as the system
 * supports them. Each notice replaces the previous one completely.
 */
import config from "@/config";
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";
import { getMediaPath, lang } from "@/core/lang";
import { describeUser, onSwapUser, onUserStatusChange } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";

export interface TrayNotice {
  /** Text beside the tray icon, on systems that support it. Default: the unread count. */
  readonly text?: string;
  /** Added to the icon's tooltip. */
  readonly label?: string;
  readonly flash?: boolean;
}

export interface NotificationOptions {
  readonly title: string;
  readonly body?: string;
  readonly icon?: string;
  readonly silent?: boolean;
  click?(): unknown;
}

export interface Notice {
  /** Name of one of the application's sounds, such as "message". */
  readonly sound?: string;
  /** Number of unread messages. */
  readonly count?: number;
  /** Name and status of the logged-in user. */
  readonly userInfo?: string;
  readonly tray?: TrayNotice;
  /** A text is used as the title. */
  readonly notification?: string | NotificationOptions;
}

declare module "@/core/events" {
  interface EventMap {
    "notice.update": [notice: Notice];
  }
}

const UPDATE = "notice.update";
const HIGHEST_COUNT = 99;

let current: Notice | null = null;

export const getCurrentNotice = (): Notice | null => current;

export const onNoticeUpdate = (listener: (notice: Notice) => unknown): EventSubscriptionId =>
  events.on(UPDATE, listener);

export function playNoticeSound(name = "message"): void {
  if (name && platform.has("notify.playSound")) platform.call("notify.playSound", name);
}

export function requestAttention(level?: "normal" | "informational" | "critical"): void {
  if (platform.has("notify.requestAttention")) platform.call("notify.requestAttention", level);
}

function describeCount(count = 0): string {
  if (count > HIGHEST_COUNT) return `${HIGHEST_COUNT}+`;
  return count > 0 ? `${count}` : "";
}

function updateTray({ count, userInfo, tray }: Notice): void {
  const isTold = tray !== undefined || userInfo !== undefined;
  if (!isTold || !platform.has("notify.updateTrayIcon")) return;
  const title = lang.string("app.title", config.pkg.displayName);
  const tooltip = [title, userInfo, tray?.label].filter(Boolean).join(" - ");
  if (!tray) platform.call("notify.updateTrayIcon", tooltip);
  else {
    const text = tray.text || describeCount(count);
    platform.call("notify.updateTrayIcon", tooltip, tray.flash ?? false, text);
  }
}

async function showNotification(notification: string | NotificationOptions): Promise<void> {
  if (!platform.has("notify.showNotification")) return;
  const options = typeof notification === "string" ? { title: notification } : notification;
  try {
    await platform.call("notify.showNotification", {
      icon: getMediaPath("icon"),
      silent: true,
      ...options,
    });
  } catch (error) {
    // The badge, the tray icon and the sound still work without the permission for notifications.
    console.warn("The notification could not be shown.", error);
  }
}

export function updateNotice(notice: Notice = {}): void {
  const { sound, count, notification } = notice;
  if (sound) playNoticeSound(sound);
  if (platform.has("notify.setBadgeLabel")) {
    platform.call("notify.setBadgeLabel", describeCount(count));
  }
  updateTray(notice);
  if (notification) showNotification(notification);
  current = notice;
  events.emit(UPDATE, notice);
}

/** Shows the logged-in user in the tray's tooltip. Keeps the unread count. */
export function updateUserInfoOnTray(user: User): void {
  const { count, tray } = current ?? {};
  updateNotice({
    userInfo: user.isVerified ? describeUser(user) : "",
    ...(count !== undefined && { count }),
    // Remove the text, which showed the previous status.
    ...(tray && { tray: { ...tray, text: "" } }),
  });
}

const isAlwaysShown = (): boolean => true;
let isChatsPageShown = isAlwaysShown;

/** Sets the function that returns whether the main window shows the chats. */
export function setChatsPageTest(test: () => boolean): Stop {
  isChatsPageShown = test;
  return () => {
    isChatsPageShown = isAlwaysShown;
  };
}

/**
 * Returns whether a notification setting applies to the current state of the window.
 *
 * @param condition a `NoticeCondition` or a boolean. Other values always apply.
 */
export function isMatchWindowCondition(condition?: unknown): boolean {
  if (condition === "onWindowHide") return !platform.call("ui.isWindowOpen");
  if (condition === "onWindowBlur") {
    return !platform.call("ui.isWindowOpenAndFocus") || !isChatsPageShown();
  }
  return condition !== false;
}

/** Keeps the user's name and status in the tray up to date. */
export const startNotice = (): Stop =>
  asStop(
    onSwapUser((user) => updateUserInfoOnTray(user)),
    // Offline: the code that ends the session updates the tray itself.
    onUserStatusChange((status, _, user) => {
      if (!status.is("offline")) updateUserInfoOnTray(user);
    }),
  );

const notice = {
  playSound: playNoticeSound,
  update: updateNotice,
  onNoticeUpdate,
  isMatchWindowCondition,
  requestAttention,
  updateUserInfoOnTray,
};

export default notice;
