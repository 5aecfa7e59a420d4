/** The record of an app: how it opens, what it looks like, and its place on the navbar. */
import { getCurrentUser } from "@/core/profile";
import { isWebAddress } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { createProxyHandler, createProxyPropertiesMap } from "@/utils/proxy-helper";
import { toFileAddress } from "@/utils/url-helper";
import { Extension, extensionProperties } from "./base-extension";
import type { ExtensionData } from "./extension-data";
import type { EntryUrlOptions } from "./exts-runtime";
import { headerStyleScript, readHeaderStyle } from "./header-style";
import { type ExtensionPackage, textOf } from "./package";

export const APP_TYPES = {
  /** Draws its own view in the client. */
  insideView: "insideView",
  /** A web page that is shown in the client. */
  webView: "webView",
  /** Opens itself. */
  custom: "custom",
  /** A web page that is opened in the browser. */
  browser: "browser",
} as const;
export type AppType = keyof typeof APP_TYPES;

const isAppType = (value: unknown): value is AppType =>
  typeof value === "string" && Object.hasOwn(APP_TYPES, value);

/** An entry of the navbar. */
export interface AppMenuItem {
  readonly id: string;
  readonly active?: boolean;
  readonly label: string;
  readonly hint?: string | undefined;
  readonly noticeCount?: number | undefined;
  readonly icon?: string | undefined;
  readonly [member: string]: unknown;
}

export interface AppState {
  readonly isCurrent: boolean;
  readonly isOpened: boolean;
}

const appProperties = createProxyPropertiesMap<AppExtension>(
  [
    "isWebview",
    "isCustomApp",
    "webViewUrl",
    "injectCSS",
    "injectScript",
    "isLocalWebView",
    "appAccentColor",
    "appBackColor",
    { name: "appIcon", get: ({ pkg }) => pkg.appIcon },
    { name: "menuIcon", get: ({ pkg }) => pkg.menuIcon },
    "hidden",
    "canPinnedOnMenu",
    "pinnedOnMainMenu",
    "noticeCount",
    "hasNotice",
    "muteNoticeOnActive",
  ],
  extensionProperties,
);

/** Escapes characters that would end the segment, for example in "@company/app". */
export const toRouteSegment = (text: string): string => text.replace(/[%/?#]/g, encodeURIComponent);

export class AppExtension extends Extension {
  static override readonly PROXY_PROPERTIES = appProperties;
  static override readonly PROXY_HANDLER = createProxyHandler(appProperties);

  readonly appType: AppType;
  /** Not part of the package, because that is stored. */
  private hiddenForNow: boolean | undefined;

  constructor(manifest: ExtensionPackage, data?: ExtensionData | null) {
    super(manifest, data);
    if (!this.isApp) throw new Error(`Cannot create a app extension from the type '${this.type}'.`);
    const { appType, webViewUrl } = this.pkg;
    this.appType = isAppType(appType) ? appType : webViewUrl ? "webView" : "insideView";
    if (!this.isComplete) return;
    if (this.appType !== appType) {
      const known = Object.keys(APP_TYPES).join(",");
      this.addError(
        "appType",
        `AppType (${appType}) must be one of '${known}', set to ‘${this.appType}’ temporarily.`,
      );
    }
    if (this.hasWebPage && !webViewUrl) {
      this.addError(
        "webViewUrl",
        `The webViewUrl attribute must be set when appType is "${this.appType}".`,
      );
    }
  }

  override get proxyHandler(): ProxyHandler<this> {
    return AppExtension.PROXY_HANDLER;
  }

  get isWebview(): boolean {
    return this.appType === "webView";
  }

  get isCustomApp(): boolean {
    return this.appType === "custom";
  }

  get isOpenInBrowser(): boolean {
    return this.appType === "browser";
  }

  private get hasWebPage(): boolean {
    return this.isWebview || this.isOpenInBrowser;
  }

  /** The address of the app's page, which is on the web or a file of the package. */
  get webViewUrl(): string | undefined {
    const page = textOf(this.pkg.webViewUrl);
    if (!page || !this.hasWebPage) return undefined;
    return isWebAddress(page) ? page : this.addressInPackage(page);
  }

  /** Whether the app's page is a file of the package. */
  get isLocalWebView(): boolean {
    return this.webViewUrl?.startsWith("file:") ?? false;
  }

  /** Apps that only exist in the server's list have no files. */
  private addressInPackage(path: string): string | undefined {
    const { localPath } = this;
    // Below the root, steps to other folders have no effect.
    return localPath && toFileAddress(localAPI.pathJoin(localPath, localAPI.pathJoin("/", path)));
  }

  override async getEntryUrl(
    referer = "",
    options: EntryUrlOptions = {},
  ): Promise<string | undefined> {
    const request = { disposition: "app", entryID: this.entryID, ...options };
    if (this.hasModuleMethod("getEntryUrl")) {
      const fallback = (address?: string) => super.getEntryUrl(address || referer, request);
      return textOf(await this.callModuleMethod("getEntryUrl", referer, request, fallback));
    }
    return this.hasServerEntry ? super.getEntryUrl(referer, request) : this.webViewUrl;
  }

  /** The address of a script that runs in the app's page before its own ones. */
  get webViewStartScript(): string | undefined {
    const script = textOf(this.pkg.webViewStartScript);
    return script && this.isWebview ? this.addressInPackage(script) : undefined;
  }

  /** Also true for an app whose page is a file of the package, or runs a script of it. */
  override get hasOwnCode(): boolean {
    const script = this.webViewStartScript ?? textOf(this.pkg.injectScript);
    return super.hasOwnCode || this.isLocalWebView || script !== undefined;
  }

  get injectCSS(): string | undefined {
    return textOf(this.pkg.injectCSS);
  }

  get injectScript(): string {
    const script = textOf(this.pkg.injectScript) ?? "";
    // The package's script may end without a semicolon.
    return this.autoSetHeaderStyle ? `${script}\n;\n${headerStyleScript(this.name)}` : script;
  }

  get autoSetHeaderStyle(): boolean {
    return Boolean(this.pkg.autoSetHeaderStyle);
  }

  override get accentColor(): string | undefined {
    return textOf(this.pkg.accentColor) ?? textOf(this.pkg.appAccentColor);
  }

  get appAccentColor(): string | undefined {
    return textOf(this.pkg.appAccentColor) ?? this.accentColor;
  }

  get appBackColor(): string | undefined {
    return this.data.appBackColor ?? textOf(this.pkg.appBackColor);
  }

  set appBackColor(color: string) {
    this.data.appBackColor = color;
  }

  /** CSS properties of the app's header. */
  get appHeaderStyle(): Readonly<Record<string, unknown>> | undefined {
    return readHeaderStyle(this.data.appHeaderStyle ?? this.pkg.appHeaderStyle);
  }

  set appHeaderStyle(style: unknown) {
    this.data.appHeaderStyle = style;
  }

  /** @param replace removes the current properties */
  setAppHeaderStyle(style: unknown, replace = false): void {
    this.appHeaderStyle = replace ? style : { ...this.appHeaderStyle, ...readHeaderStyle(style) };
  }

  override get icon(): string {
    return this.pkg.icon ? super.icon : this.appIcon;
  }

  get appIcon(): string {
    return this.getIconPath(textOf(this.pkg.appIcon)) ?? super.icon;
  }

  get menuIcon(): string {
    return this.getIconPath(textOf(this.pkg.menuIcon)) ?? this.appIcon;
  }

  /** The view that the app's code draws. */
  get MainView(): unknown {
    return this.getModuleMember("MainView");
  }

  /** Opens an app that isn't shown in the apps area. */
  get customOpenHandler(): unknown {
    if (this.isCustomApp) return this.getModuleMember("onRequestOpenApp");
    console.warn("Try get customOpenHandler in which is not custom app.", this.name);
    return null;
  }

  /** Whether the apps area leaves the app out. */
  get hidden(): boolean {
    return this.hiddenForNow ?? Boolean(this.pkg.hidden);
  }

  set hidden(hidden: boolean) {
    this.hiddenForNow = hidden;
  }

  /** Whether this app is shown while no other is open. */
  get isDefault(): boolean {
    return Boolean(this.buildIn?.asDefault);
  }

  get isFixed(): boolean {
    return this.isDefault || Boolean(this.buildIn?.fixed);
  }

  /** Only the company and the application can pin an app for good. */
  private get isPinnedForGood(): boolean {
    const { pinnedOnMenu } = this.pkg;
    return this.isBuildInOrRemote && (pinnedOnMenu === "fixed" || pinnedOnMenu === "main-fixed");
  }

  get pinnedOnMainMenu(): boolean {
    return this.isPinnedForGood && this.pkg.pinnedOnMenu === "main-fixed";
  }

  /** Whether the user can pin and unpin the app. */
  get canPinnedOnMenu(): boolean {
    return !this.isPinnedForGood && !this.isFixed && this.pkg.pinnedOnMenu !== false;
  }

  get pinnedOnMenu(): boolean {
    const { pinnedOnMenu } = this.pkg;
    if (this.isPinnedForGood) return true;
    if (pinnedOnMenu === false) return false;
    return (
      this.data.pinnedOnMenu ?? [true, "fixed", "main-fixed"].some((it) => it === pinnedOnMenu)
    );
  }

  set pinnedOnMenu(pinned: boolean) {
    if (this.pkg.pinnedOnMenu !== false) this.data.pinnedOnMenu = pinned;
  }

  get pinnedOnMenuOrder(): number {
    const { pinnedOnMenuOrder } = this.pkg;
    if (typeof pinnedOnMenuOrder === "number") return pinnedOnMenuOrder;
    return this.data.pinnedOnMenuOrder ?? 0;
  }

  set pinnedOnMenuOrder(order: number) {
    this.data.pinnedOnMenuOrder = order;
  }

  /** The settings are shared by all accounts on this computer, but notices concern only one of them. */
  get noticeCount(): number {
    const { noticeCount = 0, noticeAccount } = this.data;
    const isOfOther = noticeAccount !== undefined && noticeAccount !== getCurrentUser()?.identify;
    return isOfOther ? 0 : noticeCount;
  }

  set noticeCount(count: number) {
    this.data.noticeCount = count;
    this.data.noticeAccount = getCurrentUser()?.identify;
  }

  get hasNotice(): boolean {
    return this.noticeCount > 0;
  }

  /** Whether notices aren't counted while the app is shown. */
  get muteNoticeOnActive(): boolean {
    return this.pkg.muteNoticeOnActive !== false;
  }

  get baseRoutePath(): string {
    return `/exts/app/${toRouteSegment(this.name)}`;
  }

  /** Returns the app's entries on the navbar. */
  createAppMenuItems({ isCurrent, isOpened }: AppState): readonly AppMenuItem[] {
    const { displayName, description = "", noticeCount, menuIcon } = this;
    const ownItem: AppMenuItem = {
      id: "",
      active: isCurrent,
      label: displayName,
      hint: `【${displayName}】${description}`,
      noticeCount,
      icon: menuIcon,
    };
    if (!this.hasModuleMethod("createAppMenuItems")) return [ownItem];
    const state = { noticeCount, isCurrent, isOpened };
    const items = this.callModuleMethod("createAppMenuItems", state, ownItem);
    if (!Array.isArray(items) || items.length === 0) {
      const message =
        'The method "createAppMenuItems" must return an array with at least one item.';
      this.addError("createAppMenuItems", message, true);
    }
    return Array.isArray(items) ? items.filter(isRecord).map(toMenuItem) : [ownItem];
  }
}

const plainTextOf = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

/** The navbar can't be drawn with members of a wrong type, nor can the window around it. */
const toMenuItem = (item: Record<string, unknown>): AppMenuItem => ({
  ...item,
  id: plainTextOf(item.id),
  label: plainTextOf(item.label),
  hint: textOf(item.hint),
  icon: textOf(item.icon),
  noticeCount: typeof item.noticeCount === "number" ? item.noticeCount : undefined,
});

Object.assign(globalThis, { $AppExtension: AppExtension });

export default AppExtension;
