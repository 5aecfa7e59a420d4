/** Events of a window, which are sent to its page without arguments. */
export const WINDOW_EVENT = {
  FOCUS: "window:event:focus",
  BLUR: "window:event:blur",
  MINIMIZE: "window:event:minimize",
  MAXIMIZE: "window:event:maximize",
  UNMAXIMIZE: "window:event:unmaximize",
  SHOW: "window:event:show",
  HIDE: "window:event:hide",
  RESTORE: "window:event:restore",
  LEAVE_FULL_SCREEN: "window:event:leave-full-screen",
} as const;

/** Names of messages from the main process to pages. `pushes` defines their arguments. */
export const remoteEvents = {
  EVENT_APP_LANG_CHANGE: "app.lang.change",
  EVENT_APP_OPEN_URL: "app.openUrl",
  EVENT_CHILD_WINDOW_CLOSED: "app.childWindow.closed",
  EVENT_WINDOW_WILL_CLOSE: "app.window.willClose",
  PERF_MESSAGE: "perf_message",
  WEBVIEW_NEW_WINDOW: "webview-new-window",
  WINDOW_EVENT,
  SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION:
    "systemPreferences:subscribeNotification:AppleInterfaceThemeChangedNotification",
  REQUEST_OPEN_FROM_TRAY: "requestOpenFromTray",
} as const;

/** Each global shortcut has its own channel, on which it is reported when it is pressed. */
export type ShortcutChannel = `globalShortcut:execute:${string}`;
export const shortcutChannel = (name: string): ShortcutChannel => `globalShortcut:execute:${name}`;
