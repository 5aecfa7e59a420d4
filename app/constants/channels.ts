/**
 * Defines all messages between pages and the main process. Each channel has a kind, a list of the
 * pages that may call it, and a signature with its arguments and result. The handlers of the main
 * process and the page bridge get their types from here, so that both sides always have the same
 * channels. Only plain data can be sent: JSON values, undefined and byte arrays.
 */
import type {
  App,
  BrowserWindow,
  Cookie,
  CookiesGetFilter,
  CookiesSetDetails,
  Display,
  LoginItemSettings,
  LoginItemSettingsOptions,
  MessageBoxOptions,
  MessageBoxReturnValue,
  OpenDialogOptions,
  OpenDialogReturnValue,
  OpenExternalOptions,
  SaveDialogOptions,
  SaveDialogReturnValue,
  Settings,
  SourcesOptions,
  SystemPreferences,
} from "electron";
import type {
  CaptureSource,
  ClipboardFormats,
  ExecResult,
  FolderOptions,
  ImageData,
  MachineFacts,
  MenuItemData,
  NetworkAddress,
  PingOptions,
  PingResult,
  ProcessEvent,
  ProcessOptions,
  QuitTask,
  ReadOptions,
  RemoveOptions,
  ScreenDisplay,
  ScreenPicture,
  ScreenshotImage,
  WindowRequest,
  WriteOptions,
} from "./channel-data";
import { remoteEvents, type ShortcutChannel, WINDOW_EVENT } from "./remote-events";

/** The calling page: that of a main window, of a child window, or of a screenshot overlay. */
export type Caller = "main" | "child" | "overlay";

/**
 * "async" returns a promise. "sync" blocks the page until the main process has replied. "one-way"
 * has no reply.
 */
export type CallKind = "async" | "sync" | "one-way";

// The only type that all signatures can be assigned to.
// biome-ignore lint/suspicious/noExplicitAny: a constraint for any signature
export type Signature = (...args: any[]) => unknown;

export interface Call<Kind extends CallKind = CallKind, S extends Signature = Signature> {
  readonly kind: Kind;
  readonly callers: readonly Caller[];
  /** Only used for the types, and never set. */
  readonly signature?: S;
}

const applicationPages: readonly Caller[] = ["main", "child"];
const overlays: readonly Caller[] = ["overlay"];

const async = <S extends Signature>(callers = applicationPages): Call<"async", S> => ({
  kind: "async",
  callers,
});
const sync = <S extends Signature>(callers = applicationPages): Call<"sync", S> => ({
  kind: "sync",
  callers,
});
const oneWay = <S extends Signature>(callers = applicationPages): Call<"one-way", S> => ({
  kind: "one-way",
  callers,
});

/** Channels that are specific to this application. */
export const productChannels = {
  "tavo:quit": async<(task?: QuitTask) => void>(),
  "tavo:changeLang":
    async<(windowName: string, language: string, entries: Record<string, string>) => void>(),
  "tavo:setTrayTooltip": async<(windowName: string, text: string) => void>(),
  "tavo:setTrayTitle": async<(windowName: string, text: string) => void>(),
  "tavo:flashTray": async<(windowName: string, on: boolean) => void>(),
  "tavo:setTrayToGray": async<(windowName: string, gray: boolean) => void>(),
  "tavo:hasTray": async<(windowName: string) => boolean>(),
  "tavo:closeWindow": async<(windowName: string, destroy?: boolean) => void>(),
  "tavo:handleMainWinUIReady":
    async<(windowName: string, config: Record<string, unknown>) => void>(),
} satisfies Record<string, Call>;

/** Channels for desktop services, the caller's window and its page. */
export const desktopServiceChannels = {
  "jitsi-screen-sharing-get-sources":
    async<(options: SourcesOptions) => CaptureSource<{ dataUrl: string }>[]>(),

  "app:getName": async<() => string>(),
  "app:hasFocus": async<() => boolean>(),
  "app:setLoginItemSettings": async<(settings: Settings) => void>(),
  "app:dockSetBadge": async<(text: string) => void>(),
  "app:dockBounce": async<(type?: "critical" | "informational") => number>(),
  "app:dockCancelBounce": async<(id: number) => void>(),
  "app:getLoginItemSettings": sync<(options?: LoginItemSettingsOptions) => LoginItemSettings>(),
  "app:getLocale": sync<() => string>(),
  "app:getPath": sync<(...name: Parameters<App["getPath"]>) => string>(),
  "app:getAppPath": sync<() => string>(),

  "Menu:buildFromTemplate": async<(template: MenuItemData[]) => MenuItemData[]>(),
  "dialog:showSaveDialog": async<(options: SaveDialogOptions) => SaveDialogReturnValue>(),
  "dialog:showOpenDialog": async<(options: OpenDialogOptions) => OpenDialogReturnValue>(),
  "dialog:showMessageBox": async<(options: MessageBoxOptions) => MessageBoxReturnValue>(),

  "systemPreferences:getUserDefault":
    async<(...key: Parameters<SystemPreferences["getUserDefault"]>) => unknown>(),
  "systemPreferences:getMediaAccessStatus":
    async<(...mediaType: Parameters<SystemPreferences["getMediaAccessStatus"]>) => string>(),
  "systemPreferences:subscribeNotification": async<() => void>(),
  "nativeTheme:getShouldUseDarkColors": async<() => boolean>(),
  "screen:getAllDisplays": async<() => Display[]>(),
  "desktopCapturer:getSources": async<(options: SourcesOptions) => CaptureSource<ImageData>[]>(),

  "cookies:get": async<(filter: CookiesGetFilter) => Cookie[]>(),
  "cookies:set": async<(details: CookiesSetDetails) => void>(),
  "cookies:remove": async<(url: string, name: string) => void>(),

  "shell:openExternal": async<(url: string, options?: OpenExternalOptions) => void>(),
  "shell:openPath": async<(path: string) => string>(),
  "shell:showItemInFolder": async<(path: string) => void>(),

  "globalShortcut:register": async<(name: string, accelerator: string) => boolean>(),
  "globalShortcut:unregister": async<(accelerator: string) => void>(),
  "globalShortcut:isRegistered": async<(accelerator: string) => boolean>(),
  "globalShortcut:unregisterAll": async<() => void>(),

  "currentWindow:openDevTools": async<() => void>(),
  "currentWindow:close": async<() => void>(),
  "currentWindow:destroy": async<() => void>(),
  "currentWindow:reload": async<() => void>(),
  "currentWindow:minimize": async<() => void>(),
  "currentWindow:maximize": async<() => void>(),
  "currentWindow:unmaximize": async<() => void>(),
  "currentWindow:restore": async<() => void>(),
  "currentWindow:hide": async<() => void>(),
  "currentWindow:show": async<() => void>(),
  "currentWindow:focus": async<() => void>(),
  "currentWindow:setTitle": async<(title: string) => void>(),
  "currentWindow:setSkipTaskbar": async<(skip: boolean) => void>(),
  "currentWindow:flashFrame": async<(flash: boolean) => void>(),
  "currentWindow:setMinimumSize": async<(width: number, height: number) => void>(),
  "currentWindow:setSize": async<(width: number, height: number) => void>(),
  "currentWindow:setFullScreen": async<(on: boolean) => void>(),
  "currentWindow:setVibrancy": async<(...type: Parameters<BrowserWindow["setVibrancy"]>) => void>(),
  "currentWindow:moveAbove": async<(mediaSourceId: string) => void>(),
  "currentWindow:isFocused": sync<() => boolean>(),
  "currentWindow:isMaximized": sync<() => boolean>(),
  "currentWindow:isMinimized": sync<() => boolean>(),
  "currentWindow:isVisible": sync<() => boolean>(),
  "currentWindow:isFullScreen": sync<() => boolean>(),
  "currentWindow:getSize": sync<() => [width: number, height: number]>(),
  "currentWindow:getMediaSourceId": sync<() => string>(),

  "currentWebContents:copy": async<() => void>(),
  "currentWebContents:selectAll": async<() => void>(),
  "currentWebContents:zoomFactor": async<(factor: number) => void>(),

  "clipboard:readText": sync<() => string>(),
  "clipboard:writeText": sync<(text: string) => void>(),
  "clipboard:readHTML": sync<() => string>(),
  "clipboard:writeHTML": sync<(html: string) => void>(),
  "clipboard:write": sync<(formats: ClipboardFormats) => void>(),
  "clipboard:readImage": sync<() => ImageData>(),
  /** Identifies the image on the clipboard. Empty if there is none. */
  "clipboard:readImageMark": sync<() => string>(),
  "clipboard:findImageMark": async<() => string>(),
  /** Asynchronous, so that large pictures don't block the page. */
  "clipboard:writeImage": async<(png: Uint8Array) => void>(),
  "clipboard:writeImageFromDataURL": sync<(dataUrl: string) => void>(),
  "clipboard:writeImageFromPath": sync<(path: string) => void>(),
  "nativeImage:createFromDataURL": sync<(dataUrl: string) => ImageData>(),
  "nativeImage:createFromPath": sync<(path: string) => ImageData>(),

  perf_message: oneWay<(message: unknown) => void>(),
} satisfies Record<string, Call>;

/** A page requests a screenshot, and the user selects a part of the screen on an overlay. */
export const screenshotChannels = {
  /** Resolves when the user has finished, with null if they have cancelled. */
  "tavo:takeScreenshot":
    async<(mode?: "native") => ScreenshotImage | Pick<ScreenshotImage, "clipboard"> | null>(),
  "screenshot:getScreens":
    async<(size: { width: number; height: number }) => ScreenPicture[]>(overlays),
  "screenshot:getDisplays": async<() => ScreenDisplay[]>(overlays),
  "screenshot:copyImage": async<(png: Uint8Array) => void>(overlays),
  "screenshot:moveToTop": oneWay<() => void>(overlays),
  sendScreenshot: oneWay<(image?: ScreenshotImage) => void>(overlays),
} satisfies Record<string, Call>;

type Access = (path: string, mode?: number) => void;
type MakeFolder = (path: string, options?: FolderOptions) => void;
type ReadFile = (path: string, options?: ReadOptions) => string | Uint8Array;
type WriteFile = (path: string, data: string | Uint8Array, options?: WriteOptions) => void;
/** A list of byte arrays is written without joining them first. */
type WriteContent = (
  path: string,
  data: string | Uint8Array | Uint8Array[],
  options?: WriteOptions,
) => void;
type Remove = (path: string, options?: RemoveOptions) => void;
type ReadFolder = (path: string) => string[];
type MoveFile = (from: string, to: string) => void;
type TestPath = (path: string) => boolean;

/** Channels behind the pages' `localAPI`: files, programs and network. */
export const localChannels = {
  /** First call of a page. It ends the programs and shortcuts of the window's previous page. */
  "local:start": sync<() => MachineFacts>(),
  "local:uptime": sync<() => number>(),
  "local:networkInterfaces": sync<() => Record<string, NetworkAddress[]>>(),
  "local:dnsServers": sync<() => string[]>(),
  "local:dnsLookup": async<(host: string) => { address: string; family: number }>(),
  "local:findCertificateProblem": async<(address: string) => string | null>(),
  "local:findConnectionProblem": async<(host: string, port: number) => string | null>(),

  "local:accessSync": sync<Access>(),
  "local:access": async<Access>(),
  "local:mkdirSync": sync<MakeFolder>(),
  "local:mkdir": async<MakeFolder>(),
  "local:readFileSync": sync<ReadFile>(),
  "local:readFile": async<ReadFile>(),
  "local:writeFileSync": sync<WriteFile>(),
  "local:writeFile": async<WriteContent>(),
  "local:rmSync": sync<Remove>(),
  "local:rm": async<Remove>(),
  "local:readdirSync": sync<ReadFolder>(),
  "local:readdir": async<ReadFolder>(),
  "local:copyFileSync": sync<MoveFile>(),
  "local:copyFile": async<MoveFile>(),
  "local:renameSync": sync<MoveFile>(),
  "local:rename": async<MoveFile>(),
  "local:existsSync": sync<TestPath>(),
  "local:isDirectorySync": sync<TestPath>(),
  "local:isDirectory": async<TestPath>(),
  "local:fileSize": async<(path: string) => number>(),

  /** The page chooses the id. Output and end are reported as "local:process". */
  "local:spawn":
    oneWay<(id: number, command: string, args: string[], options?: ProcessOptions) => void>(),
  "local:kill": oneWay<(id: number, signal?: string) => void>(),
  "local:exec": async<(line: string, options?: ProcessOptions) => ExecResult>(),

  "local:ping": async<(host: string, options?: PingOptions) => PingResult>(),
  "local:extractZip": async<(archive: string, options: { dir: string }) => void>(),
  "local:encodeText": async<(text: string, encoding: string) => Uint8Array>(),
} satisfies Record<string, Call>;

export const channels = {
  ...productChannels,
  ...desktopServiceChannels,
  ...screenshotChannels,
  ...localChannels,
} satisfies Record<string, Call>;

type Channels = typeof channels;
export type Channel = keyof Channels;
export type AsyncChannel = ChannelOf<"async">;
export type SyncChannel = ChannelOf<"sync">;
export type OneWayChannel = ChannelOf<"one-way">;
type ChannelOf<Kind extends CallKind> = {
  [C in Channel]: Channels[C]["kind"] extends Kind ? C : never;
}[Channel];

export type SignatureOf<C extends Channel> = NonNullable<Channels[C]["signature"]>;
export type Arguments<C extends Channel> = Parameters<SignatureOf<C>>;
export type Answer<C extends Channel> = ReturnType<SignatureOf<C>>;

const push = <Payload extends unknown[]>(): { readonly payload?: Payload } => ({});

/** Messages from the main process to the page of a window, with their arguments. */
export const pushes = {
  [WINDOW_EVENT.FOCUS]: push<[]>(),
  [WINDOW_EVENT.BLUR]: push<[]>(),
  [WINDOW_EVENT.MINIMIZE]: push<[]>(),
  [WINDOW_EVENT.MAXIMIZE]: push<[]>(),
  [WINDOW_EVENT.UNMAXIMIZE]: push<[]>(),
  [WINDOW_EVENT.SHOW]: push<[]>(),
  [WINDOW_EVENT.HIDE]: push<[]>(),
  [WINDOW_EVENT.RESTORE]: push<[]>(),
  [WINDOW_EVENT.LEAVE_FULL_SCREEN]: push<[]>(),
  [remoteEvents.WEBVIEW_NEW_WINDOW]: push<[contentsId: number, request: WindowRequest]>(),
  [remoteEvents.EVENT_APP_LANG_CHANGE]: push<[language: string]>(),
  [remoteEvents.EVENT_APP_OPEN_URL]: push<[url: string]>(),
  [remoteEvents.EVENT_CHILD_WINDOW_CLOSED]: push<[windowName: string]>(),
  [remoteEvents.EVENT_WINDOW_WILL_CLOSE]: push<[reason: "close" | "quit"]>(),
  [remoteEvents.REQUEST_OPEN_FROM_TRAY]: push<[source: "tray-icon" | "tray-menu"]>(),
  [remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION]:
    push<[dark: boolean]>(),
  [remoteEvents.PERF_MESSAGE]: push<[message: unknown]>(),
  "local:process": push<[id: number, event: ProcessEvent]>(),
};

export type PushChannel = keyof typeof pushes | ShortcutChannel;
export type Payload<C extends PushChannel> = C extends keyof typeof pushes
  ? NonNullable<(typeof pushes)[C]["payload"]>
  : [];
