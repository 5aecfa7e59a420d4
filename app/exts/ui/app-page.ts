/** Controls the page and the appearance of an opened app, for its own code and for its page. */
import { registerCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import type { AppExtension } from "@/exts/app-extension";
import { getAppExt, triggerExtensionChange } from "@/exts/exts";
import { type RedirectConfirm, redirectEventOf } from "@/exts/opened-app";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { getOpenedApp, openAppWithUrl, openLinkInApp } from "./opened-apps";
import { canRedirect } from "./redirects";

declare module "@/core/commander" {
  interface CommandMap {
    /** Shows a page in an app, or in the browser if the app is missing. */
    openInApp: [app: string, url: string, confirm?: RedirectConfirm];
    setAppBackColor: [app: string, color: string];
    setAppHeaderStyle: [app: string, style: unknown];
  }
}

/** Shows another page in an opened app. Returns false if that isn't allowed. */
export function requestRedirectInApp(
  name: string,
  url: string,
  confirm: RedirectConfirm = false,
): boolean {
  const opened = getOpenedApp(name);
  if (!opened || !canRedirect(opened.app, url)) return false;
  opened.redirect({ url, confirm });
  return true;
}

/** The listener is called once the app's page can be controlled. */
export const onRequestRedirectInApp = (
  id: string,
  listener: (url: string, confirm: RedirectConfirm) => unknown,
): EventSubscriptionId => events.on(redirectEventOf(id), listener);

/** Runs a script in the page of an opened app and returns its result. */
export async function executeScriptInAppWebview(
  name: string,
  script: string,
  hasUserGesture?: boolean,
): Promise<unknown> {
  const opened = getOpenedApp(name);
  if (!opened) throw new Error(`Cannot find a opened app named "${name}".`);
  const { webview } = opened;
  if (!webview) throw new Error(`Cannot find webview tag for opened app named "${name}".`);
  return webview.executeJavaScript(script, hasUserGesture);
}

function changeApp(appOrName: AppExtension | string, change: (app: AppExtension) => void): void {
  const app = typeof appOrName === "string" ? getAppExt(appOrName) : appOrName;
  if (!app) return;
  change(app);
  triggerExtensionChange(app);
}

export const setAppBackColor = (app: AppExtension | string, color: string): void =>
  changeApp(app, (found) => {
    found.appBackColor = color;
  });

/** @param replace removes the current properties */
export const setAppHeaderStyle = (
  app: AppExtension | string,
  style: unknown,
  replace = false,
): void => changeApp(app, (found) => found.setAppHeaderStyle(style, replace));

registerCommand(
  "openInApp",
  ({ fromContent }, app, url, confirm) =>
    fromContent ? openLinkInApp(app, url, confirm) : openAppWithUrl(app, url, null, confirm),
  null,
  { apiLevel: 5, fromContent: true },
);
registerCommand("setAppBackColor", (_, app, color) => setAppBackColor(app, color), null, {
  apiLevel: 5,
});
registerCommand("setAppHeaderStyle", (_, app, style) => setAppHeaderStyle(app, style), null, {
  apiLevel: 5,
});

registerExtensionAPI({
  name: "ext.executeScriptInAppWebview",
  level: 5,
  func(script: string, hasUserGesture?: boolean) {
    return executeScriptInAppWebview(this.name, script, hasUserGesture);
  },
});
registerExtensionAPI({
  name: "ext.setAppBackColor",
  level: 5,
  func(color: string) {
    setAppBackColor(this.name, color);
  },
});
