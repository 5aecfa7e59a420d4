/**
 * Tells the person that something needs them: by sound, badge, tray icon and desktop notification, as
 * far as the system has these. Each notice is the whole picture and replaces the last one.
 */
import config from "@/config";
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";
import { getMediaPath, lang } from "@/core/lang";
import { describeUser, onSwapUser, onUserStatusChange } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";

export interface TrayNotice {
  /** Beside the icon, where the system shows a text there; by default the unread count. */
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
  /** The name of a sound of the application, such as "message". */
  readonly sound?: string;
  /** How much is unread. */
  readonly count?: number;
  /** Who is logged in, and how they show themselves. */
  readonly userInfo?: string;
  readonly tray?: TrayNotice;
  /** A text is a title alone. */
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
    // Whoever refused notifications still has the badge, the tray and the sound.
    console.warn("The notification was not shown.", error);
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

/** Shows who is logged in, or that nobody is. What is unread stays as it is. */
export function updateUserInfoOnTray(user: User): void {
  const { count, tray } = current ?? {};
  updateNotice({
    userInfo: user.isVerified ? describeUser(user) : "",
    ...(count !== undefined && { count }),
    // A text beside the icon was about the status until now.
    ...(tray && { tray: { ...tray, text: "" } }),
  });
}

const isAlwaysShown = (): boolean => true;
let isChatsPageShown = isAlwaysShown;

/** The main window says how to tell whether it shows the chats. */
export function setChatsPageTest(test: () => boolean): Stop {
  isChatsPageShown = test;
  return () => {
    isChatsPageShown = isAlwaysShown;
  };
}

/**
 * Whether a notification setting applies, the window being as it is.
 *
 * @param condition a `NoticeCondition` or a boolean; whatever is neither applies always
 */
export function isMatchWindowCondition(condition?: unknown): boolean {
  if (condition === "onWindowHide") return !platform.call("ui.isWindowOpen");
  if (condition === "onWindowBlur") {
    return !platform.call("ui.isWindowOpenAndFocus") || !isChatsPageShown();
  }
  return condition !== false;
}

/** Shows in the tray who is logged in, and their status. */
export const startNotice = (): Stop =>
  asStop(
    onSwapUser((user) => updateUserInfoOnTray(user)),
    // A lost connection is told by whoever ends the session.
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
