/** The apps that are open in this window, and which of them is shown. */
import { getRoutePath, isRoutePathMatch, replaceRoutePath, setRoutePath } from "@/core/ui/router";
import { openUrlInBrowser } from "@/core/ui/url";
import type { AppExtension } from "@/exts/app-extension";
import { getAppExt, getDefaultApp } from "@/exts/exts";
import {
  OpenedApp,
  type OpenedAppParams,
  type Redirect,
  type RedirectConfirm,
} from "@/exts/opened-app";
import { getSearchParam, isWebAddress } from "@/utils/html-helper";
import { clearNotices } from "./notices";
import { canRedirect, isOnSiteOfApp } from "./redirects";

/** The text of a route, or members. "redirect" is the address of a page to show. */
export type AppParams = string | Readonly<Record<string, string | boolean>>;

/** In the order in which they were opened. */
let openedApps: readonly OpenedApp[] = [];
let current: OpenedApp | undefined;

const findById = (id: string): OpenedApp | undefined => openedApps.find((app) => app.id === id);

/** Returns the first opened app with this id or name. */
export const getOpenedApp = (idOrName: string): OpenedApp | undefined =>
  openedApps.find(({ id, name }) => id === idOrName || name === idOrName);

/** @param all includes apps that the apps area doesn't show */
export const getOpenedApps = (all = false): readonly OpenedApp[] =>
  all ? openedApps : openedApps.filter(({ isInAppsArea }) => isInAppsArea);

export function getDefaultOpenedApp(): OpenedApp | undefined {
  const app = getDefaultApp();
  return app && findById(app.name);
}

export const getCurrentOpenedApp = (): OpenedApp | undefined => current;

export const getCurrentOrDefaultOpenedApp = (): OpenedApp | undefined =>
  current ?? getDefaultOpenedApp();

export const isCurrentOpenedApp = (id: string): boolean => current?.id === id;

export const isDefaultOpenedApp = (id: string): boolean => getDefaultApp()?.name === id;

/** Adds the default app to the list without showing it. */
export function addDefaultApp(): void {
  const app = getDefaultApp();
  if (app && !findById(app.name)) openedApps = [new OpenedApp(app), ...openedApps];
}

interface OpenRequest {
  readonly params: OpenedAppParams | undefined;
  readonly redirect: Redirect | undefined;
}

const readConfirm = (confirm: string | boolean = false): RedirectConfirm =>
  confirm === "true" || (confirm !== "false" && confirm);

/** Separates the page to show from the parameters that the opened app keeps. */
function readParams(given: AppParams | null | undefined): OpenRequest {
  if (!given) return { params: undefined, redirect: undefined };
  const members = typeof given === "string" ? getSearchParam(null, given) : given;
  const { redirect, redirectConfirm, ...others } = members;
  const params = Object.entries(others).map(([name, value]) => [name, String(value)]);
  return {
    params: params.length > 0 || !redirect ? Object.fromEntries(params) : undefined,
    redirect: redirect
      ? { url: String(redirect), confirm: readConfirm(redirectConfirm) }
      : undefined,
  };
}

/** Returns the redirect as far as it is allowed. */
function checkRedirect(
  app: AppExtension,
  redirect: Redirect | undefined,
  isByLink: boolean,
): Redirect | undefined {
  if (!redirect) return undefined;
  const { url, confirm } = redirect;
  if (!canRedirect(app, url)) {
    console.warn("The app can't be redirected to this address.", app.name, url);
    return undefined;
  }
  // The author of a link can neither leave out the question nor write it.
  return isByLink ? { url, confirm: Boolean(confirm) || !isOnSiteOfApp(app, url) } : redirect;
}

function show(opened: OpenedApp, redirect: Redirect | undefined, hasParams: boolean): boolean {
  const { app } = opened;
  opened.openTime = Date.now();
  if (app.isOpenInBrowser) {
    const page = redirect?.url ?? app.webViewUrl;
    if (page) openUrlInBrowser(page).catch(console.warn);
    return page !== undefined;
  }
  if (app.isCustomApp) return Boolean(app.tryCallModuleMethod("onRequestOpenApp", app.proxy));
  if (!isRoutePathMatch(opened.baseRoutePath)) setRoutePath(opened.hashRoute);
  // A redirect that stayed in the route would be repeated when the user comes back.
  else if (hasParams && getRoutePath() !== opened.hashRoute) replaceRoutePath(opened.hashRoute);
  app.tryCallModuleMethod("onActiveApp", opened.proxy);
  return true;
}

/** @param isByLink the parameters come from a link or a route, which others can have written */
function open(
  name: string,
  pageName: string | null | undefined,
  given: AppParams | null | undefined,
  isByLink: boolean,
): boolean {
  const { params, redirect: wanted } = readParams(given);
  const app = getAppExt(name);
  if (!app || app.disabled) {
    console.warn(`Cannot found and open app '${name}'`);
    const page = typeof given === "string" ? undefined : wanted?.url;
    if (page && isWebAddress(page)) openUrlInBrowser(page).catch(console.warn);
    return false;
  }
  const redirect = checkRedirect(app, wanted, isByLink);
  const earlier = findById(OpenedApp.createId(name, pageName));
  const opened = earlier ?? new OpenedApp(app, pageName, params, redirect);
  if (!earlier) openedApps = [...openedApps, opened];
  else {
    if (params) opened.params = params;
    if (redirect && opened.isInAppsArea) opened.redirect(redirect);
  }
  if (!show(opened, redirect, Boolean(given))) return false;
  if (opened.isInAppsArea) current = opened;
  clearNotices(app);
  return true;
}

/**
 * Opens an app, or shows it if it is open. New parameters replace those of an opened app. Returns
 * false if the app is missing, disabled or refuses to open.
 */
export function openApp(opened: OpenedApp, params?: AppParams | null): boolean;
export function openApp(name: string, pageName?: string | null, params?: AppParams | null): boolean;
export function openApp(
  app: string | OpenedApp,
  pageNameOrParams?: AppParams | null,
  params?: AppParams | null,
): boolean {
  if (typeof app !== "string") return open(app.name, app.pageName, pageNameOrParams, false);
  const pageName = typeof pageNameOrParams === "string" ? pageNameOrParams : null;
  return open(app, pageName, params, false);
}

/**
 * Opens an app for a route.
 *
 * @param id the name of an app, with "@" and the name of a page if it isn't the first one
 */
export function openAppById(id: string, params?: AppParams | null): boolean {
  // Names of packages can begin with "@", too.
  const end = id.indexOf("@", 1);
  return end < 0
    ? open(id, null, params, true)
    : open(id.slice(0, end), id.slice(end + 1), params, true);
}

/** Shows a page in an app, or in the browser if the app is missing. */
export const openAppWithUrl = (
  name: string,
  redirect: string,
  pageName?: string | null,
  redirectConfirm: RedirectConfirm = false,
): boolean => open(name, pageName, { redirect, redirectConfirm }, false);

/** Like `openAppWithUrl`, but for a link that others have written. */
export const openLinkInApp = (
  name: string,
  redirect: string,
  redirectConfirm: RedirectConfirm = false,
): boolean => open(name, null, { redirect, redirectConfirm }, true);

/** Shows the app that was shown before, or the default app. */
export function openNextApp(): boolean {
  const [latest] = getOpenedApps().toSorted((a, b) => b.openTime - a.openTime);
  if (latest) return openApp(latest);
  const app = getDefaultApp();
  return app !== undefined && openApp(app.name);
}

/**
 * Closes an app. Returns false if it isn't open, true if another one is shown instead, and otherwise
 * "refresh": the caller has to redraw its view.
 *
 * @param openNext shows another app if this one was shown
 */
export function closeApp(id: string, openNext = true): boolean | "refresh" {
  const opened = findById(id);
  if (!opened) return false;
  opened.app.tryCallModuleMethod("onCloseApp", opened.proxy);
  openedApps = openedApps.filter((other) => other !== opened);
  if (current !== opened) return "refresh";
  current = undefined;
  return openNext && openNextApp() ? true : "refresh";
}

/** Closes an app with all its pages. Another section of the window stays as it is. */
export function closePagesOf(name: string): void {
  for (const opened of openedApps) {
    if (opened.name === name) closeApp(opened.id, isRoutePathMatch(opened.baseRoutePath));
  }
}

/** Closes all apps that can be closed. */
export function closeAllApp(): void {
  for (const { id, isFixed } of openedApps) if (!isFixed) closeApp(id, false);
}
