/** An app that is open in the apps area. It keeps its place and its page until it is closed. */
import { events } from "@/core/events";
import { callDesktopService } from "@/utils/desktop-services";
import { createProxyHandler, createProxyPropertiesMap, createView } from "@/utils/proxy-helper";
import { type AppExtension, toRouteSegment } from "./app-extension";

/** Parameters of the app's route. */
export type OpenedAppParams = Readonly<Record<string, string>>;

/** The question to ask before a redirect, or whether to ask the usual one. */
export type RedirectConfirm = string | boolean;

/** A page that an open app is asked to show. */
export interface Redirect {
  readonly url: string;
  readonly confirm: RedirectConfirm;
}

export type RedirectEvent = `openedApp.redirect.${string}`;

declare module "@/core/events" {
  interface EventMap {
    [redirect: RedirectEvent]: [url: string, confirm: RedirectConfirm];
  }
}

export const redirectEventOf = (id: string): RedirectEvent => `openedApp.redirect.${id}`;

/** Whether the page can be controlled. Before that, its methods throw errors. */
function isAttached(webview: HTMLWebViewElement): boolean {
  try {
    return Boolean(webview.getWebContentsId());
  } catch {
    return false;
  }
}

/** What extension code can read of its opened app. */
const openedAppHandler = createProxyHandler(
  createProxyPropertiesMap<OpenedApp>([
    { name: "app", get: ({ app }) => app.proxy },
    "id",
    "name",
    "appName",
    "pageName",
    "params",
    "displayName",
    "createTime",
    "openTime",
    "baseRoutePath",
    "routePath",
    "hashRoute",
    "directUrl",
    { name: "isCustomApp", get: ({ app }) => app.isCustomApp },
    { name: "isOpenInBrowser", get: ({ app }) => app.isOpenInBrowser },
    "isFixed",
    "isDefault",
  ]),
);

export class OpenedApp {
  /** Returns the id of an app, or of one of its pages. */
  static createId(name: string, page?: string | null): string {
    return page ? `${name}@${page}` : name;
  }

  readonly pageName: string | undefined;
  params: OpenedAppParams | undefined;
  /** In milliseconds, as is `openTime`. */
  readonly createTime = Date.now();
  openTime = this.createTime;
  readonly proxy: object = createView<OpenedApp>(this, openedAppHandler);

  private extension: AppExtension;
  /** Shown instead of the app's own page until the view is removed. */
  private firstPage: string | undefined;
  /** Waits until the app's page can be controlled. */
  private waiting: Redirect | undefined;
  private page: HTMLWebViewElement | null = null;

  constructor(
    app: AppExtension,
    pageName?: string | null,
    params?: OpenedAppParams,
    redirect?: Redirect,
  ) {
    this.extension = app;
    this.pageName = pageName || undefined;
    this.params = params;
    // A question is asked over the app's own page.
    if (redirect?.confirm) this.waiting = redirect;
    else this.firstPage = redirect?.url;
    app.tryCallModuleMethod("onOpenApp", this.proxy);
  }

  /** Replaces the record of the app, for example after the extension was reloaded. */
  updateExt(app: AppExtension): void {
    if (app === this.extension) return;
    this.extension = app;
    app.tryCallModuleMethod("onOpenApp", this.proxy);
  }

  get app(): AppExtension {
    return this.extension;
  }

  get id(): string {
    return OpenedApp.createId(this.name, this.pageName);
  }

  get name(): string {
    return this.app.name;
  }

  get appName(): string {
    return this.name;
  }

  get displayName(): string {
    return this.app.displayName;
  }

  get isFixed(): boolean {
    return this.app.isFixed;
  }

  get isDefault(): boolean {
    return this.app.isDefault;
  }

  /** Others open in the browser or by themselves. */
  get isInAppsArea(): boolean {
    return !this.app.isCustomApp && !this.app.isOpenInBrowser;
  }

  get baseRoutePath(): string {
    return OpenedApp.createId(
      this.app.baseRoutePath,
      this.pageName && toRouteSegment(this.pageName),
    );
  }

  get routePath(): string {
    // Items of the navbar have an id without a value.
    const params = Object.entries(this.params ?? {}).map(([name, value]) =>
      value ? `${name}=${encodeURIComponent(value)}` : name,
    );
    return [this.baseRoutePath, ...(params.length > 0 ? [params.join("&")] : [])].join("/");
  }

  get hashRoute(): string {
    return `#${this.routePath}`;
  }

  /** The address that the app's view begins with. */
  get directUrl(): string | undefined {
    return this.firstPage ?? this.app.webViewUrl;
  }

  /** The embedded page of the app's view. */
  get webview(): HTMLWebViewElement | null {
    return this.page;
  }

  set webview(webview: HTMLWebViewElement | null) {
    if (webview === this.page) return;
    this.page = webview;
    if (!webview) {
      this.firstPage = undefined;
      return;
    }
    callDesktopService("webview.initWebview", webview);
    // The view may only listen once it has handed over its page.
    queueMicrotask(() => this.redirectWaiting());
  }

  /** Asks the app's view to show another page, immediately or once it can. */
  redirect(redirect: Redirect): void {
    this.waiting = redirect;
    this.redirectWaiting();
  }

  private redirectWaiting(): void {
    const { page, waiting } = this;
    if (!page || !waiting) return;
    if (!isAttached(page)) {
      page.addEventListener("dom-ready", () => this.redirectWaiting(), { once: true });
      return;
    }
    this.waiting = undefined;
    events.emit(redirectEventOf(this.id), waiting.url, waiting.confirm);
  }
}

export default OpenedApp;
