/** Names that several modules use. */

/** Environment variables that pages may read. They are for development and contain no secrets. */
export const ENVIRONMENT_VARIABLES = [
  "DIRNAME",
  "LANG",
  "NODE_ENV",
  "HOT",
  "HOT_SERVER",
  "HTTPS",
  "PERF",
  "REACT_PERF",
  "PERF_FPS_INTERVAL",
  "EXTENSIONS_PATH",
  "SKIP_INSTALL_EXTENSIONS",
  "BROWSER_URL_PARAMS",
  "DEV_TOOLS",
];

/**
 * One name serves as both value and type, so importers can write `PlatformType.desktop` and also
 * annotate with `PlatformType`.
 */
export const PlatformType = {
  desktop: "desktop",
  browser: "browser",
} as const;
/**
 * The union of the object's values, here "desktop" | "browser". It follows the object when an
 * entry is added; without `as const` it would widen to `string`.
 */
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

/**
 * Compare with the values, not the keys: `zhCN` stands for "zh-cn", in lower case with a hyphen.
 */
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
