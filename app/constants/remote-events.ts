/** The window's own events, pushed without payload to the page of the window concerned. */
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

/** Names of what the main process pushes to pages; payloads stand in the channel table. */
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

/** A fired global shortcut is pushed on a channel of its own name. */
export type ShortcutChannel = `globalShortcut:execute:${string}`;
export const shortcutChannel = (name: string): ShortcutChannel => `globalShortcut:execute:${name}`;
