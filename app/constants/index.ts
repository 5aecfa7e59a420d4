/** Names that several parts of the system share. */

export const PlatformType = {
  desktop: "desktop",
  browser: "browser",
} as const;
export type PlatformType = (typeof PlatformType)[keyof typeof PlatformType];

export const WindowType = {
  main: "main",
  gallery: "gallery",
  jitsimeet: "jitsimeet",
  mindmap: "mindmap",
  chathistory: "chathistory",
  texteditor: "texteditor",
  webview: "webview",
} as const;
export type WindowType = (typeof WindowType)[keyof typeof WindowType];

export const Language = {
  zhCN: "zh-cn",
  zhTW: "zh-tw",
  en: "en",
  ja: "ja",
  vi: "vi",
} as const;
export type Language = (typeof Language)[keyof typeof Language];

export const ChatMenuType = {
  recents: "recents",
  private: "private",
  groups: "groups",
} as const;
export type ChatMenuType = (typeof ChatMenuType)[keyof typeof ChatMenuType];
