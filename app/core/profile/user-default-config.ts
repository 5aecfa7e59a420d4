export interface ChatFontSize {
  readonly name?: number | string;
  readonly size: number;
  readonly lineHeight: number;
  readonly time?: string;
  readonly title?: number;
  readonly titleLineHeight?: number;
}

/** When notifications are shown. An empty text means always. */
export type NoticeCondition = "" | "onWindowHide" | "onWindowBlur";

export interface CategorySetting {
  order?: number;
  key?: number | string;
  [field: string]: unknown;
}

type Categories = Record<string, CategorySetting>;
type Orders = Record<string, number>;

/** Gives a default value a wider type. */
const of = <T>(value: T): T => value;

/**
 * Default settings. Server and clients compare a digest of all of them, in this order: add a new one
 * at the end, and keep keys out that aren't settings, such as `extsState` or "temp.…". Some keys are
 * only saved for other clients of the account.
 */
export const defaultUserConfig = {
  version: 3,
  lastChangeTime: 0,
  "ui.animate.enable": of<boolean>(false),
  "ui.navbar.width": 50,
  "ui.navbar.active": "chat",
  "ui.navbar.avatarPosition": of<string>("bottom"),
  "ui.navbar.onlyShowNoticeCountOnRecents": of<boolean>(true),
  "ui.chat.menu.with": 200,
  "ui.chat.menu.showMe": of<boolean>(true),
  "ui.chat.sendbox.height": 125,
  "ui.chat.sidebar.width": 300,
  "ui.chat.fontSize": of<ChatFontSize>({
    name: 13,
    time: "0.9230769231em",
    lineHeight: 1.53846153846,
    size: 13,
  }),
  "ui.chat.sendHDEmoticon": of<boolean>(true),
  "ui.chat.showMessageTip": of<boolean>(true),
  "ui.chat.sendMarkdown": of<boolean>(false),
  "ui.chat.enableSearchInEmojiPicker": of<boolean>(false),
  "ui.chat.contacts.groupBy": of<string>("normal"),
  "ui.chat.contacts.order.role": of<Orders>({}),
  "ui.chat.contacts.categories": of<Categories>({}),
  "ui.chat.contacts.order.dept": of<Orders>({}),
  "ui.chat.menu.group.states": of<Record<string, unknown>>({}),
  "ui.chat.contacts.category.default": of<string>(""),
  "ui.chat.groups.category.default": of<string>(""),
  "ui.chat.groups.categories": of<Categories>({}),
  "ui.chat.listenClipboardImage": of<boolean>(false),
  "ui.chat.sendTypingStatus": of<boolean>(true),
  "ui.chat.sendBigFileOnline": of<boolean>(false),
  "ui.chat.showCollaboraPrompt": of<boolean>(true),
  "ui.notify.enableSound": of<boolean>(true),
  "ui.notify.playSoundCondition": of<NoticeCondition>("onWindowHide"),
  "ui.notify.muteOnUserIsBusy": of<boolean>(true),
  "ui.notify.flashTrayIcon": of<boolean>(true),
  "ui.notify.flashTrayIconCondition": of<NoticeCondition>(""),
  "ui.notify.enableWindowNotification": of<boolean>(false),
  "ui.notify.windowNotificationCondition": of<NoticeCondition>("onWindowBlur"),
  "ui.notify.safeWindowNotification": of<boolean>(false),
  "ui.app.hideWindowOnOpenAtLogin": of<boolean>(false),
  "ui.app.hideWindowOnBlur": of<boolean>(false),
  "ui.app.removeFromTaskbarOnHide": of<boolean>(false),
  "ui.app.onClose": of<"ask" | "minimize" | "close">("ask"),
  "local.ui.app.lastFileSavePath": of<string>(""),
  "shortcut.captureScreen": of<string>("Ctrl+Alt+Z"),
  "shortcut.focusWindow": of<string>("Ctrl+Alt+X"),
  "shortcut.sendMessage": of<string>("Enter"),
  "user.autoReconnect": of<boolean>(true),
  "ui.chat.initConference": of<boolean>(false),
};

export type DefaultUserConfig = typeof defaultUserConfig;

/** Settings without a default are temporary, belong to this computer, or to a package. */
export type SettingKey = keyof DefaultUserConfig | `${"temp." | "local." | "EXTENSION::"}${string}`;
