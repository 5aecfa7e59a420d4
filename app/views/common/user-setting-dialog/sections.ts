/** Defines the available settings. They depend on the computer and on other values in the form. */
import { showAlert } from "@/components/modal";
import type { SelectOption } from "@/components/select-box";
import config from "@/config";
import { openPath } from "@/core/files/files-ui";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { SettingValues } from "@/core/profile/user-config";
import type { DefaultUserConfig } from "@/core/profile/user-default-config";
import platform from "@/platform";
import { formatKeyDecoration } from "@/utils/shortcut";
import { getDefaults, ZOOM_FACTOR } from "./setting-values";

/** Keys of the settings whose values have this type. */
type KeyOf<Value> = {
  [Key in keyof DefaultUserConfig]: DefaultUserConfig[Key] extends Value ? Key : never;
}[keyof DefaultUserConfig];

interface SettingBase {
  readonly caption: string;
  /** The setting depends on the previous one. */
  readonly isIndented?: boolean;
}

export type SetSettings = (values: SettingValues) => void;

export type SettingItem = SettingBase &
  (
    | { readonly kind: "checkbox"; readonly key: KeyOf<boolean> }
    | { readonly kind: "hotkey"; readonly key: KeyOf<string> }
    | { readonly kind: "zoom"; readonly key: typeof ZOOM_FACTOR }
    | {
        readonly kind: "select";
        readonly key: KeyOf<string>;
        readonly choices: readonly SelectOption[];
        /** Value of the selected option, if it differs from the stored value. */
        readonly chosen?: string;
      }
    | {
        readonly kind: "button";
        readonly key: "openCacheFilePath" | "reset";
        readonly tip: string;
        press(set: SetSettings): unknown;
      }
  );

export interface SettingSection {
  readonly title: string;
  readonly items: readonly SettingItem[];
}

type MaybeItem = SettingItem | false;

function listNoticeItems(values: SettingValues): readonly MaybeItem[] {
  const isOn = (key: KeyOf<boolean>): boolean => values[key] !== false;
  const always = { value: "", label: lang.string("setting.notification.onNeed") };
  const onBlur = { value: "onWindowBlur", label: lang.string("setting.notification.onWindowBlur") };
  const onHide = { value: "onWindowHide", label: lang.string("setting.notification.onWindowHide") };
  return [
    {
      key: "ui.notify.enableSound",
      kind: "checkbox",
      caption: lang.string("setting.notification.enableSoundNotification"),
    },
    isOn("ui.notify.enableSound") && {
      key: "ui.notify.playSoundCondition",
      kind: "select",
      caption: lang.string("setting.notification.playSoundCondition"),
      choices: [always, onBlur, onHide],
      isIndented: true,
    },
    isOn("ui.notify.enableSound") && {
      key: "ui.notify.muteOnUserIsBusy",
      kind: "checkbox",
      caption: lang.string("setting.notification.muteOnUserIsBusy"),
      isIndented: true,
    },
    !platform.isBrowser && {
      key: "ui.notify.flashTrayIcon",
      kind: "checkbox",
      caption: lang.string("setting.notification.flashTrayIcon"),
    },
    !platform.isBrowser &&
      isOn("ui.notify.flashTrayIcon") && {
        key: "ui.notify.flashTrayIconCondition",
        kind: "select",
        caption: lang.string("setting.notification.flashTrayIconCondition"),
        choices: [always, onBlur, onHide],
        isIndented: true,
      },
    {
      key: "ui.notify.enableWindowNotification",
      kind: "checkbox",
      caption: lang.string("setting.notification.enableWindowNotification"),
    },
    isOn("ui.notify.enableWindowNotification") && {
      key: "ui.notify.windowNotificationCondition",
      kind: "select",
      caption: lang.string("setting.notification.windowNotificationCondition"),
      choices: platform.isBrowser ? [always, onBlur] : [always, onBlur, onHide],
      isIndented: true,
    },
    isOn("ui.notify.enableWindowNotification") && {
      key: "ui.notify.safeWindowNotification",
      kind: "checkbox",
      caption: lang.string("setting.notification.safeWindowNotificationTip"),
      isIndented: true,
    },
  ];
}

const listWindowItems = (): readonly MaybeItem[] => [
  {
    key: "ui.app.hideWindowOnOpenAtLogin",
    kind: "checkbox",
    caption: lang.string("setting.windows.hideWindowOnOpenAtLogin"),
  },
  {
    key: "ui.app.hideWindowOnBlur",
    kind: "checkbox",
    caption: lang.string("setting.windows.hideWindowOnBlur"),
  },
  {
    key: "ui.app.removeFromTaskbarOnHide",
    kind: "checkbox",
    caption: lang.string("setting.windows.removeFromTaskbarOnHide"),
  },
  platform.has("ui.showQuitConfirmDialog") && {
    key: "ui.app.onClose",
    kind: "select",
    caption: lang.string("setting.windows.onClickCloseButton"),
    choices: [
      { value: "ask", label: lang.string("setting.windows.askEveryTime") },
      { value: "minimize", label: lang.string("setting.windows.minimizeMainWindow") },
      { value: "close", label: lang.string("setting.windows.quitApp") },
    ],
  },
  platform.has("ui.setZoomFactor") && {
    key: ZOOM_FACTOR,
    kind: "zoom",
    caption: lang.string("setting.windows.zoomFactor"),
  },
];

function listHotkeyItems(values: SettingValues): readonly MaybeItem[] {
  // The keys may have been set on another operating system.
  const sendKeys = formatKeyDecoration(String(values["shortcut.sendMessage"]));
  const offered = (config.ui["hotkey.sendMessageOptions"] ?? []).map((keys) =>
    formatKeyDecoration(keys),
  );
  return [
    {
      key: "shortcut.sendMessage",
      kind: "select",
      caption: lang.string("setting.hotkeys.sendMessage"),
      choices: [...new Set([...offered, sendKeys])],
      chosen: sendKeys,
    },
    {
      key: "shortcut.captureScreen",
      kind: "hotkey",
      caption: lang.string("setting.hotkeys.globalCaptureScreen"),
    },
    {
      key: "shortcut.focusWindow",
      kind: "hotkey",
      caption: lang.string("setting.hotkeys.globalFocusWindow"),
    },
  ];
}

/** Returns the folder with the account's cached files. Empty if it doesn't exist. */
export function findCacheFolder(): string {
  const identify = getCurrentUser()?.identify;
  if (platform.isBrowser || !identify) return "";
  const path = platform.call("os.createUserDataPath", identify, "", "");
  return platform.call("fs.pathExistsSync", path) ? path : "";
}

async function openCacheFolder(): Promise<void> {
  const path = findCacheFolder();
  if (path) await openPath(path);
  else showAlert(lang.string("setting.openCacheFilePath.noCache"));
}

const listOtherItems = (hasCacheFolder: boolean): readonly MaybeItem[] => [
  hasCacheFolder && {
    key: "openCacheFilePath",
    kind: "button",
    caption: lang.string("setting.section.openCacheFilePath"),
    tip: lang.string("setting.openCacheFilePath.tip"),
    press: openCacheFolder,
  },
  {
    key: "reset",
    kind: "button",
    caption: lang.string("setting.reset.btn"),
    tip: lang.string("setting.reset.tip"),
    press: (set) => set(getDefaults()),
  },
];

export function listSections(
  values: SettingValues,
  hasCacheFolder: boolean,
): readonly SettingSection[] {
  const chats: readonly MaybeItem[] = [
    !platform.isBrowser && {
      key: "ui.chat.sendTypingStatus",
      kind: "checkbox",
      caption: lang.string("setting.chats.sendTypingStatus"),
    },
    {
      key: "ui.chat.sendBigFileOnline",
      kind: "checkbox",
      caption: lang.string("setting.chats.sendBigFileOnline"),
    },
  ];
  const sections: readonly (readonly [title: string, items: readonly MaybeItem[]])[] = [
    [lang.string("setting.section.chats"), chats],
    [lang.string("setting.section.notification"), listNoticeItems(values)],
    [lang.string("setting.section.windows"), platform.isBrowser ? [] : listWindowItems()],
    [lang.string("setting.section.hotkeys"), platform.isBrowser ? [] : listHotkeyItems(values)],
    [lang.string("setting.section.reset"), listOtherItems(hasCacheFolder)],
  ];
  return sections
    .map(([title, items]) => ({ title, items: items.filter((item) => item !== false) }))
    .filter(({ items }) => items.length > 0);
}
